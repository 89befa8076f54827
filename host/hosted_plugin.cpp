#include "vst2_plugin.h"
#include "vst3_plugin.h"

namespace host {

std::unique_ptr<HostedPlugin> HostedPlugin::load(const std::filesystem::path& file,
                                                 std::optional<Interface> interface) {
    auto library = std::make_unique<SharedLibrary>(file);
    if (!interface)
        interface =
            !std::filesystem::is_directory(file) && offersVst2(*library) ? Interface::vst2 : Interface::vst3;
    return *interface == Interface::vst2 ? loadVst2(std::move(library)) : loadVst3(std::move(library));
}

} // namespace host
