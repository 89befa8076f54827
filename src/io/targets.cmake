# The program that draws the pictures and packs them into the plug-in.
add_executable(make_bundle io/bundle/generator/make_bundle.cpp io/bundle/generator/picture.cpp)
target_link_libraries(make_bundle PRIVATE io)
set(embedded_bundle ${PROJECT_BINARY_DIR}/generated/embedded_bundle.cpp)
add_custom_command(OUTPUT ${embedded_bundle} COMMAND make_bundle ${embedded_bundle} DEPENDS make_bundle VERBATIM)
target_sources(io_bundle PRIVATE ${embedded_bundle})

if(OMBREL_TESTS)
    add_executable(io_fuzz io/fuzz/io_fuzz.cpp)
    target_link_libraries(io_fuzz PRIVATE io)
    add_test(NAME io_fuzz COMMAND io_fuzz 10000)
endif()
