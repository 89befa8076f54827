#pragma once

#include <algorithm>
#include <numeric>
#include <vector>

/// The sum of the last samples of a stream that has no negative ones, such as powers. `SetLength` comes
/// first.
class SlidingSum {
public:
    /// Lengths up to this one then need no memory.
    void Reserve(int length) { ring_.reserve(length); }
    /// At least 1. Empties it.
    void SetLength(int length) {
        ring_.assign(std::max(length, 1), 0.0f);
        position_ = 0;
        sum_ = 0.0;
    }
    double Sum() const noexcept { return sum_; }
    double Mean() const noexcept { return sum_ / Length(); }

    void Add(float sample) {
        float& oldest = ring_[position_];
        // Rounding must not leave a sum below zero when the signal has ended.
        sum_ = std::max(sum_ - oldest + sample, 0.0);
        oldest = sample;
        if (++position_ == Length()) Restart();
    }
    void AddBlock(const float* samples, int count) {
        const int length = Length();
        if (count >= length) {
            std::copy(samples + count - length, samples + count, ring_.begin());
            Restart();
        } else {
            for (int i = 0; i < count; ++i) Add(samples[i]);
        }
    }

private:
    int Length() const noexcept { return static_cast<int>(ring_.size()); }
    /// Adds up the whole ring once a turn, so that old rounding errors do not pile up.
    void Restart() {
        position_ = 0;
        sum_ = std::accumulate(ring_.begin(), ring_.end(), 0.0);
    }

    std::vector<float> ring_;
    int position_ = 0;
    double sum_ = 0.0;
};
