#include "core/read_write_lock.h"

#include "core/exception.h"

#include "platform/clock.h"

#include <algorithm>
#include <utility>

uint32_t TwSynchronizationObject::Acquire(TwSynchronizationObject& object, uint32_t flags, uint32_t timeout) {
    const uint32_t mode = flags & ModeMask;
    const int64_t deadline = platform::milliseconds() + timeout;
    platform::LockGuard guard(object.lock_);
    object.BeginWait(mode);
    bool acquired = object.CanAcquire(mode);
    const bool waited = !acquired;
    if (waited) {
        // That this thread waits may let another one enter.
        object.changed_.wakeAll();
        bool inTime = true;
        while (!acquired && inTime) {
            if (timeout == NoLimit)
                object.changed_.wait(object.lock_);
            else
                inTime = object.changed_.waitUntil(object.lock_, deadline);
            acquired = object.CanAcquire(mode);
        }
    }
    if (acquired) object.DoAcquire(mode);
    object.EndWait(acquired, mode);
    if (waited) object.changed_.wakeAll(); // others may follow, or have waited for this thread
    return acquired ? 0 : 1;
}

void TwSynchronizationObject::Release(TwSynchronizationObject& object, uint32_t flags) {
    const uint32_t mode = flags & ModeMask;
    platform::LockGuard guard(object.lock_);
    object.DoRelease(mode);
    object.changed_.wakeAll();
}

TwSynchronizationGuard::TwSynchronizationGuard(TwSynchronizationObject* object, uint32_t mode,
                                               uint32_t timeout)
    : object_(object), mode_(mode) {
    if (object && TwSynchronizationObject::Acquire(*object, mode, timeout) != 0)
        throw TwException("Could not acquire emulated synchronization object.");
}

TwERWLock::Holder* TwERWLock::FindOwn() {
    const auto found = std::find_if(holders_.begin(), holders_.end(), [](const Holder& holder) {
        return holder.thread == platform::currentThread();
    });
    return found == holders_.end() ? nullptr : &*found;
}

int TwERWLock::OwnReads() {
    const Holder* own = FindOwn();
    return own ? own->reads : 0;
}

void TwERWLock::BeginWait(uint32_t mode) {
    ++waiting_;
    isNew_ = true;
    if (mode == Read) return;
    ++waitingWriters_;
    readsOfWaitingWriters_ += OwnReads();
}

void TwERWLock::EndWait(bool, uint32_t mode) {
    --waiting_;
    handedOver_ = false;
    if (mode == Read) return;
    --waitingWriters_;
    readsOfWaitingWriters_ -= OwnReads();
}

bool TwERWLock::CanAcquire(uint32_t mode) {
    const bool isNew = std::exchange(isNew_, false);
    const Holder* own = FindOwn();
    if (own && own->writes > 0) return true;
    if (!own && isNew && handedOver_) return false;
    if (mode == Read) return own || (writes_ == 0 && waitingWriters_ == 0);
    return writes_ == 0 && reads_ == readsOfWaitingWriters_;
}

void TwERWLock::DoAcquire(uint32_t mode) {
    Holder* own = FindOwn();
    if (!own) own = &holders_.emplace_back(Holder{platform::currentThread()});
    ++(mode == Read ? reads_ : writes_);
    ++(mode == Read ? own->reads : own->writes);
}

void TwERWLock::DoRelease(uint32_t mode) {
    Holder* own = FindOwn();
    --(mode == Read ? reads_ : writes_);
    --(mode == Read ? own->reads : own->writes);
    if (own->reads == 0 && own->writes == 0) {
        *own = holders_.back();
        holders_.pop_back();
        handedOver_ = waiting_ > 0;
    }
}
