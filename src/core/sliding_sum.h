#pragma once

#include "core/list.h"

#include <algorithm>
#include <numeric>

/// The sum of the last samples of a stream that has no negative ones, such as powers. `SetLength` comes
/// first.
class SlidingSum {
public:
    /// At least 1. Empties it.
    void SetLength(int length) {
        ring_.Clear();
        ring_.SetCount(std::max(length, 1));
        position_ = 0;
        sum_ = 0.0;
    }
    double Sum() const noexcept { return sum_; }
    double Mean() const noexcept { return sum_ / ring_.Count(); }

    void Add(float sample) {
        float& oldest = ring_[position_];
        // Rounding must not leave a sum below zero when the signal has ended.
        sum_ = std::max(sum_ - oldest + sample, 0.0);
        oldest = sample;
        if (++position_ == ring_.Count()) Restart();
    }
    void AddBlock(const float* samples, int count) {
        const int length = ring_.Count();
        if (count >= length) {
            std::copy(samples + count - length, samples + count, ring_.begin());
            Restart();
        } else {
            for (int i = 0; i < count; ++i) Add(samples[i]);
        }
    }

private:
    /// Adds up the whole ring once a turn, so that old rounding errors do not pile up.
    void Restart() {
        position_ = 0;
        sum_ = std::accumulate(ring_.begin(), ring_.end(), 0.0);
    }

    TwList<float> ring_;
    int position_ = 0;
    double sum_ = 0.0;
};
