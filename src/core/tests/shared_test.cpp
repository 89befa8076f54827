#include "core/shared.h"

#include "core/object.h"
#include "core/sync.h"
#include "core/tests/error_of.h"
#include "core/tests/print.h"

#include <gtest/gtest.h>

#include <cstring>
#include <stdexcept>
#include <thread>

namespace {

struct Thing : TwObject {
    explicit Thing(int& alive) : alive(alive) { ++alive; }
    Thing(const Thing& source) : TwObject(source), alive(source.alive) { ++alive; }
    ~Thing() override { --alive; }
    int& alive;
    int value = 0;
};

TEST(SharedPtr, DetachLeavesTheOthersAlone) {
    int alive = 0;
    {
        auto a = TwSharedPtr<Thing>::Create(alive);
        Thing* first = a.Get();
        a.Detach();
        EXPECT_EQ(a.Get(), first);
        auto b = a;
        b.Detach();
        b->value = 7;
        EXPECT_EQ(a.Get(), first);
        EXPECT_EQ(a->value, 0);
        EXPECT_EQ(alive, 2);
        a = *&a;
        a = b;
        EXPECT_EQ(alive, 1);
        b.Release();
        b.Release();
        EXPECT_EQ(a->value, 7);
    }
    EXPECT_EQ(alive, 0);
}

TEST(ByteBuffer, NeverTouchesBorrowedBytes) {
    const char borrowed[] = "read only";
    TwByteBuffer buffer(100);
    buffer.AttachExternal(borrowed, 9);
    EXPECT_EQ(static_cast<const void*>(buffer.Data()), borrowed);
    TwByteBuffer copy = buffer;
    buffer.WritableData()[0] = 'R';
    buffer.Resize(12);
    EXPECT_EQ(std::memcmp(buffer.Data(), "Read only\0\0\0", 12), 0);
    EXPECT_EQ(std::memcmp(copy.Data(), "read only", 9), 0);
    EXPECT_STREQ(borrowed, "read only");
    buffer.Resize(0);
    EXPECT_EQ(buffer.Data(), nullptr);
}

TEST(Holders, DeleteOnlyWhatTheyOwn) {
    int alive = 0;
    Thing local(alive);
    {
        TwObjectHolder holder;
        holder.Refer(&local);
        holder.Own(std::make_unique<Thing>(alive));
        EXPECT_EQ(alive, 2);
        holder.Own(std::make_unique<Thing>(alive));
        EXPECT_EQ(alive, 2);
        TwObjectHolder other = std::move(holder);
        EXPECT_EQ(holder.GetMode(), TwObjectHolder::Mode::Empty);
        other.Reset();
        other.Reset();
        EXPECT_EQ(alive, 1);
        other.Own(std::make_unique<Thing>(alive));

        TwOwnedPtr<TwObject> borrowed = TwOwnedPtr<TwObject>::Borrow(&local);
        TwOwnedPtr<TwObject> owned{std::make_unique<Thing>(alive)};
        borrowed = std::move(owned);
        EXPECT_EQ(alive, 3);
    }
    EXPECT_EQ(alive, 1);
}

TEST(CounterGuard, CountsBackWhenTheRoutineThrows) {
    int depth = 0;
    try {
        TwCounterGuard guard(depth);
        EXPECT_EQ(depth, 1);
        throw TwException("");
    } catch (const TwException&) {
    }
    EXPECT_EQ(depth, 0);
}

TEST(Lock, TryFailsOnlyForOtherThreads) {
    TwLock lock;
    TwLockGuard guard(lock);
    EXPECT_EQ(lock.Lock(0), 0u);
    lock.Unlock();
    std::thread([&] {
        EXPECT_NE(lock.Lock(0), 0u);
        EXPECT_EQ(MessageOf([&] { TwLockGuard second(lock, 0); }), "Could not acquire mutex.");
    }).join();
    TwLockGuard none(nullptr);
}

TEST(Lock, GlobalGuardReleasesTheLockItTook) {
    TwLock other;
    {
        TwGlobalLockGuard guard;
        SetLibraryLock(&other);
    }
    SetLibraryLock(nullptr);
    std::thread([] { TwGlobalLockGuard guard; }).join(); // hangs when our own lock is still held
}

TwString reported;

TEST(Exceptions, OnlyForeignOnesAreReported) {
    reported.Clear();
    auto* previous = std::exchange(ReportSystemException, [](const TwString& text) { reported = text; });
    try {
        throw TwException("known");
    } catch (...) {
        SwallowException("Class::Method");
    }
    EXPECT_EQ(reported, "");
    try {
        throw std::runtime_error("foreign");
    } catch (...) {
        SwallowException("Class::Method");
    }
    EXPECT_EQ(reported, "SYSTEM EXCEPTION! Class::Method");
    ReportSystemException = previous;
}

} // namespace
