# What new users find in their preset lists, made by the plug-in itself from the tables beside this file.
set(source ${CMAKE_CURRENT_LIST_DIR})
add_executable(make_presets ${source}/make_presets.cpp ${source}/starter_presets.cpp)
target_link_libraries(make_presets PRIVATE product)
set(starter_presets ${PROJECT_BINARY_DIR}/presets)
add_custom_command(OUTPUT ${starter_presets}/Tarnwell/Ombrelpresets.xml
    COMMAND ${CMAKE_COMMAND} -E rm -rf ${starter_presets}
    COMMAND ${CMAKE_COMMAND} -E make_directory ${starter_presets}
    COMMAND make_presets ${starter_presets} DEPENDS make_presets VERBATIM)
add_custom_target(starter_presets ALL DEPENDS ${starter_presets}/Tarnwell/Ombrelpresets.xml)
if(OMBREL_TESTS)
    add_executable(check_presets ${source}/check_presets.cpp)
    target_link_libraries(check_presets PRIVATE product)
    add_test(NAME starter_presets COMMAND check_presets ${starter_presets})
endif()
