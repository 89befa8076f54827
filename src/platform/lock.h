#pragma once

#include "platform/not_copied.h"

#include <atomic>
#include <cstdint>
#include <mutex>
#include <pthread.h>
#include <type_traits>

namespace platform {

// A lock that its holder may take again, for data shared with the audio thread: while a thread of low
// priority holds it, that thread runs with the priority of the most urgent one that waits.
//
// It is ready before any constructor has run and still works while static objects are destroyed, so it can
// guard them. It fits std::lock_guard and std::unique_lock.
class Lock : NotCopied {
public:
    constexpr Lock() {
        if (!std::is_constant_evaluated()) prepare();
    }

    void lock() {
        if (state_.load(std::memory_order_acquire) != State::ready) prepare();
        pthread_mutex_lock(&handle_);
    }
    bool try_lock() {
        if (state_.load(std::memory_order_acquire) != State::ready) prepare();
        return pthread_mutex_trylock(&handle_) == 0;
    }
    void unlock() { pthread_mutex_unlock(&handle_); }

private:
    friend class Condition;
    enum class State { fresh, preparing, ready };

    void prepare();

    // There is no static initializer for a lock of this kind; the first use prepares a static one. It holds
    // nothing that a destructor would have to give back.
    std::atomic<State> state_{State::fresh};
    pthread_mutex_t handle_{};
};

using LockGuard = std::lock_guard<Lock>;

// Lets threads sleep until another one has changed what a Lock guards. The caller holds that lock, once
// only, while it waits, and tests what it waits for in a loop.
class Condition : NotCopied {
public:
    constexpr Condition() = default;
    ~Condition() { pthread_cond_destroy(&handle_); }

    void wait(Lock& held) { pthread_cond_wait(&handle_, &held.handle_); }
    // The deadline is a time of milliseconds() in clock.h. Returns false when it has passed.
    bool waitUntil(Lock& held, std::int64_t deadline);
    void wakeAll() { pthread_cond_broadcast(&handle_); }

private:
    pthread_cond_t handle_ = PTHREAD_COND_INITIALIZER;
};

} // namespace platform
