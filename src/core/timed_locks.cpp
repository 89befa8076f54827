#include "core/timed_locks.h"

#include "core/wait.h"

uint32_t TwMutex::Lock(uint32_t timeout) {
    if (!exists_) return 0;
    const int64_t deadline = DeadlineAfter(timeout);
    const platform::ThreadId self = platform::currentThread();
    const platform::LockGuard guard(lock_);
    const auto isFree = [&] { return entries_ == 0 || owner_ == self; };
    if (!WaitUntil(changed_, lock_, deadline, isFree)) return 1;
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
