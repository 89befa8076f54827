#include "platform/timed_lock.h"

#include "platform/clock.h"
#include "platform/thread.h"

#include <cerrno>

namespace platform {

TimedLock::TimedLock() {
    pthread_mutexattr_t kind;
    pthread_mutexattr_init(&kind);
    pthread_mutexattr_settype(&kind, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutexattr_setrobust(&kind, PTHREAD_MUTEX_ROBUST);
    pthread_mutex_init(&handle_, &kind);
    pthread_mutexattr_destroy(&kind);
}

bool TimedLock::lockUntil(std::int64_t deadline) {
    int outcome = deadline == INT64_MAX ? pthread_mutex_lock(&handle_) : pthread_mutex_trylock(&handle_);
    while (outcome == EBUSY && milliseconds() < deadline) {
        sleepFor(1);
        outcome = pthread_mutex_trylock(&handle_);
    }
    if (outcome == EOWNERDEAD) outcome = pthread_mutex_consistent(&handle_);
    return outcome == 0;
}

} // namespace platform
