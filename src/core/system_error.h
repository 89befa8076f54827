#pragma once

#include "core/exception.h"

/// Throws the message with the system's reason for the last failure behind it.
[[noreturn]] inline void ThrowSystemError(const TwString& message) {
    const TwString reason = GetLastErrorText();
    throw TwException(reason.IsEmpty() ? message : message + " " + reason);
}
