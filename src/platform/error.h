#pragma once

#include <string>

namespace platform {

// Why the last operation on this thread that returned failure did fail: a short English text, empty when
// there is none. It stays until the next failure.
std::string lastErrorText();

int lastError();
void setLastError(int code);

// For the results of system calls: keeps the reason when the result is negative.
bool succeeded(long result);

} // namespace platform
