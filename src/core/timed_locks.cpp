#include "core/timed_locks.h"

#include "core/wait.h"

uint32_t TwMutex::Lock(uint32_t timeout) {
    return exists_ && !lock_.lockUntil(DeadlineAfter(timeout)) ? 1 : 0;
}

void TwMutex::Unlock() {
    if (exists_) lock_.unlock();
}

uint32_t TwSemaphore::Lock(uint32_t timeout) {
    const int64_t deadline = DeadlineAfter(timeout);
    const platform::LockGuard guard(lock_);
    if (!WaitUntil(changed_, lock_, deadline, [&] { return count_ > 0; })) return 1;
    --count_;
    return 0;
}

void TwSemaphore::Unlock() {
    const platform::LockGuard guard(lock_);
    ++count_;
    changed_.wakeAll();
}
