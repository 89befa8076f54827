#pragma once

/// Makes a file a part of the program: its bytes begin at `name` and end at `nameEnd`. The source file that
/// uses it needs the file among its OBJECT_DEPENDS in CMake.
#define EMBED_FILE(Byte, name, path)                                                                         \
    asm(".pushsection .rodata\n.balign 16\n" #name ":\n.incbin \"" path "\"\n" #name "End:\n.popsection");   \
    extern const Byte name[] __asm__(#name) __attribute__((visibility("hidden")));                           \
    extern const Byte name##End[] __asm__(#name "End") __attribute__((visibility("hidden")));
