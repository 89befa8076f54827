#pragma once

/// Makes a file a part of the program, which an array in source code could not do for half a megabyte: its
/// bytes begin at `name` and end at `nameEnd`. Whoever uses it lets his object depend on the file.
#define EMBED_FILE(Byte, name, path)                                                                         \
    asm(".pushsection .rodata\n.balign 16\n" #name ":\n.incbin \"" path "\"\n" #name "End:\n.popsection");   \
    extern const Byte name[] __asm__(#name) __attribute__((visibility("hidden")));                           \
    extern const Byte name##End[] __asm__(#name "End") __attribute__((visibility("hidden")));
