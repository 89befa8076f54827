#pragma once

#include <cstddef>

// The terminal, or whatever the process's standard input and output are connected to. Bytes go through the
// buffers that the rest of the process uses, so that its own output does not get out of order. Text is UTF-8.
namespace platform {

bool writeConsole(const void* data, std::size_t size);
bool flushConsole();

// Waits until all bytes are there or the input ends; returns how many there are.
std::size_t readConsole(void* data, std::size_t size);
// Reads one line, with its line feed, or as much of it as fits with a zero behind it. False at the end of the
// input.
bool readConsoleLine(char* text, std::size_t size);

} // namespace platform
