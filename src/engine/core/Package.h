#pragma once

#include <cstddef>

// Makes a file part of the program: its bytes reach from `symbol` to `symbol_end`.
#define ENGINE_PACKAGE(symbol, file)                                                        \
    asm(".pushsection .rodata\n"                                                            \
        ".balign 16\n"                                                                      \
        ".global " #symbol ", " #symbol "_end\n" #symbol ": .incbin \"" file "\"\n" #symbol \
        "_end: .byte 0\n"                                                                   \
        ".popsection\n");                                                                   \
    extern "C" const std::byte symbol[], symbol##_end[];
