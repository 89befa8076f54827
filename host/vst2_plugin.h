#pragma once

#include "hosted_plugin.h"
#include "shared_library.h"

namespace host {

bool offersVst2(const SharedLibrary& library);
std::unique_ptr<HostedPlugin> loadVst2(std::unique_ptr<SharedLibrary> library);

} // namespace host
