#include "platform/library.h"

#include <cstdlib>
#include <dlfcn.h>
#include <link.h>
#include <memory>

namespace platform {

bool DynamicLibrary::open(const std::string& path, std::string& errorText) {
    close();
    handle_ = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle_) {
        const char* reason = dlerror();
        errorText = reason ? reason : "";
    }
    return isOpen();
}

void* DynamicLibrary::find(const char* name) const { return handle_ ? dlsym(handle_, name) : nullptr; }

void DynamicLibrary::close() {
    if (handle_) dlclose(handle_);
    handle_ = nullptr;
}

std::string modulePath() {
    static const char here = 0;
    Dl_info info;
    void* extra = nullptr;
    if (!dladdr1(&here, &info, &extra, RTLD_DL_LINKMAP)) return "";
    const std::string name = static_cast<const link_map*>(extra)->l_name;
    if (name.starts_with("/")) return name;
    // The program itself has no name there, and a library may have been loaded by a relative path.
    const std::unique_ptr<char, decltype(&std::free)> full(
        realpath(name.empty() ? "/proc/self/exe" : name.c_str(), nullptr), std::free);
    return full ? full.get() : name;
}

} // namespace platform
