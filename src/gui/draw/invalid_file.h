#pragma once

#include "core/exception.h"

/// How the readers of pictures, masks and fonts refuse a file.
[[noreturn]] inline void ThrowInvalidFile(const TwString& reason) {
    throw TwException({}, Translate("Invalid file contents. ") + Translate(reason), 256);
}
