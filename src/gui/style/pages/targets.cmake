# Pages of everything that a style paints, to look at beside the style files.
add_executable(draw_states gui/style/pages/draw_states.cpp)
target_link_libraries(draw_states PRIVATE gui_style gui_pictures gui_values gui_edit gui_items)
set(pages)
foreach(style Silver Sunlight)
    foreach(scale 1 1.5 2)
        set(page ${styles}/${style}-states@${scale}.png)
        add_custom_command(OUTPUT ${page} COMMAND draw_states ${styles}/${style}.twrf ${scale} ${page}
            DEPENDS draw_states ${styles}/${style}.twrf VERBATIM)
        list(APPEND pages ${page})
    endforeach()
endforeach()
add_custom_target(style_pages DEPENDS ${pages})
