#pragma once

#include "core/sync.h"

#include <utility>
#include <vector>

/// MIDI from the plug-in on its way to the host. Any thread adds events, in the host's own form, and the
/// audio thread hands them over after the block. Neither allocates: what comes when the queue is full is
/// dropped.
template<class Event> class TwMIDIOutput {
public:
    static constexpr int Capacity = 512;

    TwMIDIOutput() {
        waiting_.reserve(Capacity);
        taken_.reserve(Capacity);
    }

    void Add(const Event& event) {
        const TwLockGuard guard(lock_);
        if (waiting_.size() < Capacity) waiting_.push_back(event);
    }
    /// Empties the queue. The events stay valid until the next call.
    std::vector<Event>& Take() {
        taken_.clear();
        const TwLockGuard guard(lock_);
        std::swap(waiting_, taken_);
        return taken_;
    }

private:
    TwLock lock_;
    std::vector<Event> waiting_, taken_;
};
