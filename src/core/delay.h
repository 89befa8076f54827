#pragma once

#include "core/array_queue.h"

namespace TwAudioFilters {

/// Delays a signal by a whole number of samples, 0 at first. What it holds survives a change of the length as
/// far as it fits; a longer delay adds silence behind it.
template<class T> class Delay {
public:
    int Length() const noexcept { return samples_.Count(); }
    void SetLength(int length) {
        if (length > Length())
            samples_.WriteSilence(length - Length());
        else
            samples_.Discard(Length() - length);
    }
    void Clear() {
        const int length = Length();
        samples_.Clear();
        samples_.WriteSilence(length);
    }
    /// Blocks up to this length then allocate nothing.
    void Reserve(int blockLength) { samples_.Reserve(Length() + blockLength); }

    /// `output` may be `input`.
    void Process(const T* input, T* output, int count) {
        samples_.Write(input, count);
        samples_.Read(output, count);
    }

private:
    TwArrayQueue<T> samples_;
};

} // namespace TwAudioFilters
