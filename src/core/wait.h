#pragma once

#include "platform/clock.h"
#include "platform/lock.h"

#include <cstdint>

/// The end of a wait for `WaitUntil`, `timeout` milliseconds from now. The longest time-out has no end.
inline int64_t DeadlineAfter(uint32_t timeout) {
    return timeout == UINT32_MAX ? INT64_MAX : platform::milliseconds() + timeout;
}

/// Waits until `test` is true, with the lock held whenever it is asked. False when the time has passed first.
template<class Test>
bool WaitUntil(platform::Condition& changed, platform::Lock& held, int64_t deadline, const Test& test) {
    while (!test()) {
        if (deadline == INT64_MAX)
            changed.wait(held);
        else if (!changed.waitUntil(held, deadline))
            return test();
    }
    return true;
}
