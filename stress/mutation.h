#pragma once

#include "core/exception.h"
#include "files.h"

#include <random>
#include <string_view>

using Random = std::mt19937;

/// Damages the content of a file in a few places, in ways that readers tend to miss.
void mutate(host::Bytes& data, Random& random);

/// Ends the program when something does not hold that must hold whatever was read.
void require(bool condition, const char* what);

/// False when it throws an `E`, which is what a reader should do with damaged files.
template<class E = TwException, class F> bool attempt(const F& read) {
    try {
        read();
        return true;
    } catch (const E&) {
        return false;
    }
}

inline host::Bytes toBytes(std::string_view text) { return {text.begin(), text.end()}; }
