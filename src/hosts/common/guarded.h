#pragma once

#include "core/exception.h"

/// For whatever a host calls: exceptions end here, and the call answers `neutral` then.
template<class R, class F> R Guarded(const TwString& location, R neutral, const F& call) noexcept {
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
