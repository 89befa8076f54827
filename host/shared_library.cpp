#include "shared_library.h"
#include "files.h"

#include <dlfcn.h>

namespace fs = std::filesystem;

namespace host {
static fs::path binaryOf(const fs::path& path) {
    // Absolute, since the loader looks for a bare name in the system's folders.
    fs::path full = fs::absolute(path);
    if (!full.has_filename()) full = full.parent_path();
    if (!fs::exists(full)) throw Error("There is no plug-in " + path.string() + ".");
    if (!fs::is_directory(full)) return full;

    const fs::path inside = full / "Contents" / "x86_64-linux" / (full.stem().string() + ".so");
    if (!fs::exists(inside))
        throw Error(path.string() + " is a folder but no VST 3 bundle for this system: " + inside.string() +
                    " is missing.");
    return inside;
}

SharedLibrary::SharedLibrary(const fs::path& path)
    : library(dlopen(binaryOf(path).c_str(), RTLD_NOW | RTLD_LOCAL)) {
    if (!library) throw Error("The plug-in does not load: " + std::string(dlerror()) + ".");
}

SharedLibrary::~SharedLibrary() { dlclose(library); }

void* SharedLibrary::symbol(const char* name) const { return dlsym(library, name); }

} // namespace host
