#pragma once

#include <algorithm>
#include <chrono>

/// The time of one call in seconds, as the average of several in a row.
template<class Call> double MeasureSeconds(int times, const Call& call) {
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < times; ++i) call();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / times;
}

/// The best of many short runs, which is what the processor can do while other programs keep quiet.
template<class Call> double BestSeconds(int runs, int times, const Call& call) {
    double best = 1e9;
    for (int i = 0; i < runs; ++i) best = std::min(best, MeasureSeconds(times, call));
    return best;
}
