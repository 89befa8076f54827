#pragma once

#include "core/relaxed.h"

#include <cstdint>

/// The random states of the program. Everything that randomizes draws from the first one, so that the order
/// of draws decides the result; the second one seeds harmonics. Both are seeded from the clock at load. A
/// test assigns a state to repeat a series.
class TwRandomState {
public:
    explicit TwRandomState(uint32_t state) : state_(state) {}
    /// Steps and returns the whole new state. Its upper half is the random part.
    uint32_t Next() { return Set(state_ * 214013u + 2531011u); }
    /// The next number from 0 to 1, in steps of 1 / 32767.
    double Next01() { return ((Next() >> 16) & 0x7FFF) / 32767.0; }
    uint32_t Set(uint32_t state) {
        state_ = state;
        return state;
    }
    uint32_t Get() const { return state_; }

private:
    TwRelaxed<uint32_t> state_;
};

class TwRandomState64 {
public:
    explicit TwRandomState64(uint64_t state) : state_(state) {}
    uint64_t Next() {
        const uint64_t next = state_ * 214013u + 2531011u;
        state_ = next;
        return next;
    }
    void Set(uint64_t state) { state_ = state; }

private:
    TwRelaxed<uint64_t> state_;
};

TwRandomState& SharedRandom();
TwRandomState64& ProgramRandom();
