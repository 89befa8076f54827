#pragma once

#include "platform/not_copied.h"

#include <cstdint>
#include <pthread.h>

namespace platform {

// A lock that its holder may take again and that others wait for up to a time limit. When its holder has
// ended without giving it back, the next thread gets it.
class TimedLock : NotCopied {
public:
    TimedLock();
    ~TimedLock() { pthread_mutex_destroy(&handle_); }

    // The deadline is a time of milliseconds() in clock.h, INT64_MAX for none. Returns false when it has
    // passed.
    bool lockUntil(std::int64_t deadline);
    void unlock() { pthread_mutex_unlock(&handle_); }

private:
    pthread_mutex_t handle_;
};

} // namespace platform
