#include "gui/pictures/built_in_style.h"

// Half a megabyte is too much for an array in source code.
asm(R"(
    .pushsection .rodata
    .balign 16
BuiltInStyle:
    .incbin ")" BUILT_IN_STYLE R"("
BuiltInStyleEnd:
    .popsection
)");

extern const uint8_t begin[] __asm__("BuiltInStyle") __attribute__((visibility("hidden")));
extern const uint8_t end[] __asm__("BuiltInStyleEnd") __attribute__((visibility("hidden")));

std::span<const uint8_t> GetBuiltInStyle() { return {begin, end}; }
