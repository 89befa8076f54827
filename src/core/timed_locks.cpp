#include "core/timed_locks.h"

#include "platform/clock.h"

/// With `lock` held. False when the time has passed first.
template<class Test> static bool WaitUntil(const Test& test, platform::Lock& lock,
                                           platform::Condition& changed, uint32_t timeout) {
    const int64_t deadline = platform::milliseconds() + timeout;
    while (!test()) {
        if (timeout == TwSynchronizer::NoLimit)
            changed.wait(lock);
        else if (!changed.waitUntil(lock, deadline))
            return test();
    }
    return true;
}

uint32_t TwMutex::Lock(uint32_t timeout) {
    if (!exists_) return 0;
    const platform::ThreadId self = platform::currentThread();
    const platform::LockGuard guard(lock_);
    if (!WaitUntil([&] { return entries_ == 0 || owner_ == self; }, lock_, changed_, timeout)) return 1;
    owner_ = self;
    ++entries_;
    return 0;
}

void TwMutex::Unlock() {
    if (!exists_) return;
    const platform::LockGuard guard(lock_);
    if (--entries_ == 0) changed_.wakeAll();
}

uint32_t TwSemaphore::Lock(uint32_t timeout) {
    const platform::LockGuard guard(lock_);
    if (!WaitUntil([&] { return count_ > 0; }, lock_, changed_, timeout)) return 1;
    --count_;
    return 0;
}

void TwSemaphore::Unlock() {
    const platform::LockGuard guard(lock_);
    ++count_;
    changed_.wakeAll();
}
