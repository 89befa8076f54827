#include "platform/lock.h"

#include <cerrno>
#include <sched.h>

namespace platform {

void Lock::prepare() {
    State expected = State::fresh;
    if (!state_.compare_exchange_strong(expected, State::preparing, std::memory_order_acquire)) {
        while (state_.load(std::memory_order_acquire) != State::ready) sched_yield();
        return;
    }
    pthread_mutexattr_t kind;
    pthread_mutexattr_init(&kind);
    pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutexattr_setprotocol(&kind, PTHREAD_PRIO_INHERIT);
    if (pthread_mutex_init(&handle_, &kind) != 0) {
        // Some virtual machines do not pass priorities on.
        pthread_mutexattr_setprotocol(&kind, PTHREAD_PRIO_NONE);
        pthread_mutex_init(&handle_, &kind);
    }
    pthread_mutexattr_destroy(&kind);
    state_.store(State::ready, std::memory_order_release);
}

bool Condition::waitUntil(Lock& held, std::int64_t deadline) {
    const timespec end{deadline / 1000, deadline % 1000 * 1'000'000};
    return pthread_cond_clockwait(&handle_, &held.handle_, CLOCK_MONOTONIC, &end) != ETIMEDOUT;
}

} // namespace platform
