#pragma once

#include "platform/not_copied.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <utility>

/// Shares one heap object between any number of holders; the last holder destroys it.
///
/// Holders of the same object may live on different threads. The object itself has no lock: whoever wants to
/// change it calls `Detach` first, which gives this holder a copy of its own when others still look at it.
template<class T> class TwSharedPtr {
public:
    TwSharedPtr() noexcept = default;
    TwSharedPtr(const TwSharedPtr& source) noexcept : block_(source.block_) {
        if (block_) block_->references.fetch_add(1, std::memory_order_relaxed);
    }
    TwSharedPtr(TwSharedPtr&& source) noexcept : block_(std::exchange(source.block_, nullptr)) {}
    TwSharedPtr& operator=(TwSharedPtr source) noexcept {
        std::swap(block_, source.block_);
        return *this;
    }
    ~TwSharedPtr() { Release(); }

    template<class... Args> static TwSharedPtr Create(Args&&... args) {
        TwSharedPtr created;
        created.block_ = new Block(std::forward<Args>(args)...);
        return created;
    }

    void Release() noexcept {
        Block* block = std::exchange(block_, nullptr);
        if (block && block->references.fetch_sub(1, std::memory_order_acq_rel) == 1) delete block;
    }

    /// Makes this holder the only one of its object, by copying the object when it is shared.
    void Detach() {
        if (block_ && block_->references.load(std::memory_order_acquire) > 1) *this = Create(*Get());
    }

    T* Get() const noexcept { return block_ ? &block_->object : nullptr; }
    T* operator->() const noexcept { return Get(); }
    T& operator*() const noexcept { return *Get(); }
    explicit operator bool() const noexcept { return block_ != nullptr; }

    /// True when both hold the very same object.
    friend bool operator==(const TwSharedPtr& a, const TwSharedPtr& b) noexcept {
        return a.block_ == b.block_;
    }

private:
    struct Block {
        template<class... Args> explicit Block(Args&&... args) : object(std::forward<Args>(args)...) {}
        std::atomic<int32_t> references{1};
        T object;
    };

    Block* block_ = nullptr;
};

/// A run of bytes that is either the buffer's own or borrowed from somebody who keeps it alive.
///
/// Borrowed bytes are never written nor freed; `Resize` and copying always end in bytes of the buffer's own.
class TwByteBuffer {
public:
    TwByteBuffer() noexcept = default;
    explicit TwByteBuffer(int size) { Resize(size); }
    TwByteBuffer(const TwByteBuffer& source);
    TwByteBuffer& operator=(TwByteBuffer source) noexcept;
    ~TwByteBuffer() { Free(); }

    const uint8_t* Data() const noexcept { return data_; }
    int Size() const noexcept { return size_; }
    bool IsOwned() const noexcept { return owned_; }

    /// The bytes for writing; borrowed bytes are copied first.
    uint8_t* WritableData();

    /// Keeps the bytes both sizes have in common; new ones are zero.
    void Resize(int size);
    void AttachExternal(const void* data, int size) noexcept;

private:
    void Free() noexcept;

    uint8_t* data_ = nullptr;
    int32_t size_ = 0;
    bool owned_ = true;
};

/// A pointer to a polymorphic object together with the knowledge whether to delete it.
template<class T> class TwOwnedPtr {
public:
    TwOwnedPtr() noexcept = default;
    TwOwnedPtr(std::unique_ptr<T> object) noexcept : object_(object.release()), owned_(true) {}
    static TwOwnedPtr Borrow(T* object) noexcept {
        TwOwnedPtr borrowed;
        borrowed.object_ = object;
        return borrowed;
    }
    TwOwnedPtr(TwOwnedPtr&& source) noexcept
        : object_(std::exchange(source.object_, nullptr)), owned_(std::exchange(source.owned_, false)) {}
    TwOwnedPtr& operator=(TwOwnedPtr source) noexcept {
        std::swap(object_, source.object_);
        std::swap(owned_, source.owned_);
        return *this;
    }
    ~TwOwnedPtr() {
        if (owned_) delete object_;
    }

    T* Get() const noexcept { return object_; }
    T* operator->() const noexcept { return object_; }
    T& operator*() const noexcept { return *object_; }
    explicit operator bool() const noexcept { return object_ != nullptr; }
    bool IsOwned() const noexcept { return owned_; }

private:
    T* object_ = nullptr;
    bool owned_ = false;
};

/// Counts a routine as running until the block ends, however it ends. A routine that finds its counter above
/// zero on entry has been called from within itself.
class TwCounterGuard : platform::NotCopied {
public:
    explicit TwCounterGuard(int& counter) noexcept : counter_(counter) { ++counter_; }
    ~TwCounterGuard() { --counter_; }

private:
    int& counter_;
};
