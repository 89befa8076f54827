#include "core/module_services.h"

#include "core/exception.h"

#include <cstring>
#include <iterator>

void TwDynamicLibrary::EnsureLoaded() const {
    if (!handle.isOpen()) throw TwException(Translate("Dynamic link library has not been loaded."));
}

void TwModuleServices::DLLLoaded(TwDynamicLibrary& library) {
    try {
        TwLibraryContext context{&TwMemoryServices::Current(), GetLibraryLock(), library.path};
        library.EnsureLoaded();
        if (const auto initialize =
                reinterpret_cast<TwLibraryInitializer>(library.handle.find("TwLibraryDLLInitialize")))
            library.module = initialize(&context);
    } catch (...) {
        SwallowException("TwModuleServices::DLLLoaded");
    }
}

void TwModuleServices::RegisterService(const char* name, Handler handler) {
    if (serviceCount_ == std::ssize(services_)) ThrowIndexOutOfRange();
    services_[serviceCount_++] = {name, handler};
}

int64_t TwModuleServices::CallService(const char* name, void* parameters) {
    if (std::strcmp(name, "TwRegisterAllPlugins") == 0) {
        RegisterAllPlugins(TwString::Literal(static_cast<const char* const*>(parameters)[1]));
        return 0;
    }
    for (int i = 0; i < serviceCount_; ++i)
        if (std::strcmp(services_[i].name, name) == 0) return services_[i].handler(*this, parameters);
    return -1;
}

int64_t CallLibraryService(TwDynamicLibrary& library, const char* name, void* parameters) {
    library.EnsureLoaded();
    if (!library.module)
        throw TwException(Translate("The library does not support Tarnwell service access."));
    return library.module->CallService(name, parameters);
}
