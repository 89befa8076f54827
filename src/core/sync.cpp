#include "core/sync.h"

#include "core/exception.h"

#include <atomic>

namespace {
// Both are ready before any constructor runs and are never destroyed.
constinit TwLock ownLock;
constinit std::atomic<TwSynchronizer*> libraryLock{&ownLock};
} // namespace

TwLockGuard::TwLockGuard(TwSynchronizer* lock, uint32_t timeout) : lock_(lock) {
    if (lock && lock->Lock(timeout) != 0) throw TwException("Could not acquire mutex.");
}

TwSynchronizer* GetLibraryLock() { return libraryLock.load(std::memory_order_acquire); }

TwGlobalLockGuard::TwGlobalLockGuard() : lock_(GetLibraryLock()) { Relock(); }

void SetLibraryLock(TwSynchronizer* lock) {
    libraryLock.store(lock ? lock : &ownLock, std::memory_order_release);
}
