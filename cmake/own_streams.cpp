#include <cstdio>

// See libraries.cmake.
extern "C" {
extern std::FILE *own_stdin, *own_stdout, *own_stderr;
std::FILE *own_stdin = stdin, *own_stdout = stdout, *own_stderr = stderr;
}
