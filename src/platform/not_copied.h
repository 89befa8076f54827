#pragma once

namespace platform {

/// The base of classes whose objects are neither copied nor moved.
class NotCopied {
protected:
    NotCopied() = default;
    ~NotCopied() = default;
    NotCopied(const NotCopied&) = delete;
    NotCopied& operator=(const NotCopied&) = delete;
};

} // namespace platform
