#include <cstdio>

// See libraries.cmake.
extern "C" {
extern std::FILE* png_stderr;
std::FILE* png_stderr = stderr;
}
