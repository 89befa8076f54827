#pragma once

#include "core/exception.h"
#include "core/string.h"

#include <cstdint>
#include <cstdio>
#include <vector>

std::vector<uint8_t> ReadFile(const TwString& path);
void WriteFile(const TwString& path, const std::vector<uint8_t>& bytes);

/// What the main function of a program that writes files returns: 1 when something was thrown, and the reason
/// is on the terminal.
template<class Run> int Report(const Run& run) {
    try {
        run();
        return 0;
    } catch (const TwException& exception) {
        std::fprintf(stderr, "%s\n", exception.message.ToUtf8().c_str());
        return 1;
    }
}
