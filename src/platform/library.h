#pragma once

#include "platform/not_copied.h"

#include <string>

namespace platform {

// A dynamic library that this object keeps loaded.
class DynamicLibrary : NotCopied {
public:
    DynamicLibrary() = default;
    ~DynamicLibrary() { close(); }

    // On failure, the reason is in errorText.
    bool open(const std::string& path, std::string& errorText);
    bool isOpen() const { return handle_ != nullptr; }
    void* find(const char* name) const; // an exported function or variable, or null
    void close();

private:
    void* handle_ = nullptr;
};

// The full path of the file that holds this very code: the plug-in, or a program it was linked into.
std::string modulePath();

} // namespace platform
