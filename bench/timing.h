#pragma once

#include <chrono>

/// The time of one call in seconds, as the average of several in a row.
template<class Call> double MeasureSeconds(int times, const Call& call) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < times; ++i) call();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / times;
}
