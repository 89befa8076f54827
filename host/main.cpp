#include "command.h"

#include <iostream>
#include <unistd.h>

int main(int argc, char** argv) {
    return host::run({argv + 1, argv + argc}, std::cout, std::cerr, isatty(STDOUT_FILENO));
}
