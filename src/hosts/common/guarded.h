#pragma once

#include "core/exception.h"
#include "platform/not_copied.h"

#include <xmmintrin.h>

/// Some hosts trap divisions by 0, and a time of 0 has no logarithm. For as long as this lives, nothing is
/// trapped on its thread, nor on those that are started there.
class NoFloatTraps : platform::NotCopied {
public:
    NoFloatTraps() : before_(_mm_getcsr()) { _mm_setcsr(before_ | _MM_MASK_MASK); }
    ~NoFloatTraps() { _mm_setcsr(before_); }

private:
    const unsigned before_;
};

/// For whatever a host calls: exceptions end here, and the call answers `neutral` then.
template<class R, class F> R Guarded(const TwString& location, R neutral, const F& call) noexcept {
    const NoFloatTraps noTraps;
    try {
        return call();
    } catch (...) {
        SwallowException(location);
        return neutral;
    }
}

template<class F> void Guarded(const TwString& location, const F& call) noexcept {
    Guarded(location, 0, [&] { return call(), 0; });
}
