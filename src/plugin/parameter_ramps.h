#pragma once

#include "core/list.h"
#include "plugin/automation.h"

#include <atomic>
#include <cstdint>

/// Lets parameters that changed since the last block glide to their new value within this one, in steps of a
/// sub-block:
///
///     if (ramps.Start(count)) ...                // the first sub-block sees the old values
///     for each further sub-block: ramps.Step(n); // n: length of the one before
///     ramps.Finish();                            // only after a `Start` that returned true
///
/// Blocks that are too short to be ramped call `Skip`. All of it happens on the audio thread, which holds the
/// processing lock.
class TwParameterRamps {
public:
    /// Returns the place for `Settle`.
    int Add(TwAutomationAdapter* adapter, int sub);
    void Clear();

    /// The values that stand when the next block begins take effect at once. For whoever replaces many values
    /// together; any thread.
    void Restart() { restart_.store(true, std::memory_order_relaxed); }

    bool Start(int count);
    void Step(int count);
    void Finish();
    void Skip();
    /// This value was set for the present moment and is not ramped.
    void Settle(int place);

private:
    struct Ramp {
        TwAutomationAdapter* adapter;
        int32_t sub;
        bool moving;
        double last, target, current, step;
    };
    bool HasChanged(int place);

    TwList<Ramp> ramps_;
    /// The number behind each of them and what it was last: all that most blocks look at.
    struct Watch {
        TwWatchedValue value;
        double last;
    };
    TwList<Watch> watches_;
    /// Places of the ramps that move; the first `movingCount_` count.
    TwList<int32_t> moving_;
    int movingCount_ = 0;
    std::atomic<bool> restart_ = true;
};
