#include "gui/pictures/built_in_style.h"

// Half a megabyte is too much for an array in source code.
#define INCLUDE_STYLE(name)                                                                                  \
    asm(".pushsection .rodata\n.balign 16\n" #name ":\n.incbin \"" STYLES "/" #name ".twrf\"\n" #name        \
        "End:\n.popsection");                                                                                \
    extern const uint8_t name[] __asm__(#name) __attribute__((visibility("hidden")));                        \
    extern const uint8_t name##End[] __asm__(#name "End") __attribute__((visibility("hidden")));

INCLUDE_STYLE(Silver)
INCLUDE_STYLE(Sunlight)

std::span<const BuiltInStyle> GetBuiltInStyles() {
    static const BuiltInStyle styles[] = {{"Silver", {Silver, SilverEnd}},
                                          {"Sunlight", {Sunlight, SunlightEnd}}};
    return styles;
}
