#include "platform/error.h"

#include <cerrno>
#include <cstring>

namespace platform {
namespace {
thread_local int code = 0;
}

int lastError() { return code; }
void setLastError(int newCode) { code = newCode; }

bool succeeded(long result) {
    if (result < 0) code = errno;
    return result >= 0;
}

// The host's locale would give texts in its own encoding.
std::string lastErrorText() {
    const char* text = code == 0 ? nullptr : strerrordesc_np(code);
    return text ? text : "";
}

} // namespace platform
