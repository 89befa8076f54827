#pragma once

#include "core/exception.h"

/// What an action throws; with the message "no error" when it does not.
template<class F> TwException ErrorOf(const F& action) {
    try {
        action();
    } catch (const TwException& error) {
        return error;
    }
    return TwException("no error");
}

template<class F> TwString MessageOf(const F& action) { return ErrorOf(action).message; }
