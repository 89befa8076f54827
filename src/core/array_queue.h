#pragma once

#include "core/exception.h"
#include "core/list.h"

#include <algorithm>

/// A first-in first-out queue that is filled and emptied by whole blocks of samples. Its storage only grows,
/// so a steady flow allocates nothing; `Reserve` makes room ahead.
template<class T> class TwArrayQueue {
public:
    int Count() const noexcept { return count_; }
    void Clear() noexcept { first_ = count_ = 0; }
    /// Room for so many samples at once.
    void Reserve(int count) {
        if (storage_.Count() < count) storage_.SetCount(count);
    }

    void Write(const T* source, int count) { std::copy_n(source, count, Append(count)); }
    void WriteSilence(int count) { std::fill_n(Append(count), count, T()); }
    /// Throws "Not enough data in the queue." and changes nothing when there are fewer.
    void Read(T* destination, int count) {
        const T* source = storage_.begin() + first_;
        Discard(count);
        std::copy_n(source, count, destination);
    }
    /// Drops the oldest samples. Throws like `Read`.
    void Discard(int count) {
        if (count > count_) throw TwException("Not enough data in the queue.");
        first_ += count;
        count_ -= count;
    }

private:
    T* Append(int count) {
        if (first_ + count_ + count > storage_.Count()) {
            T* items = storage_.begin();
            std::copy(items + first_, items + first_ + count_, items);
            first_ = 0;
            Reserve(count_ + count);
        }
        T* end = storage_.begin() + first_ + count_;
        count_ += count;
        return end;
    }

    TwList<T> storage_;
    int first_ = 0, count_ = 0;
};
