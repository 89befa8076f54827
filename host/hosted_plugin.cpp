#include "hosted_plugin.h"
#include "vst2_plugin.h"
#include "vst3_plugin.h"

namespace host {

std::unique_ptr<HostedPlugin> HostedPlugin::load(const std::filesystem::path& file,
                                                 std::optional<Interface> interface) {
    auto library = std::make_unique<SharedLibrary>(file);
    if (!interface)
        interface = !std::filesystem::is_directory(file) && Vst2Plugin::offeredBy(*library) ? Interface::vst2
                                                                                            : Interface::vst3;
    if (*interface == Interface::vst2) return std::make_unique<Vst2Plugin>(std::move(library));
    return std::make_unique<Vst3Plugin>(std::move(library));
}

} // namespace host
