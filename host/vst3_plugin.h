#pragma once

#include "hosted_plugin.h"
#include "shared_library.h"

namespace host {

/// The plug-in's component and its controller must be one object.
std::unique_ptr<HostedPlugin> loadVst3(std::unique_ptr<SharedLibrary> library);

} // namespace host
