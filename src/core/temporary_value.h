#pragma once

#include "platform/not_copied.h"

#include <type_traits>
#include <utility>

/// Gives a variable another value for as long as it lives, or only brings back what it has now.
template<class T> class TwTemporaryValue : platform::NotCopied {
public:
    TwTemporaryValue(T& place, std::type_identity_t<T> value)
        : place_(place), before_(std::exchange(place, value)) {}
    explicit TwTemporaryValue(T& place) : place_(place), before_(place) {}
    ~TwTemporaryValue() { place_ = before_; }

private:
    T& place_;
    const T before_;
};
