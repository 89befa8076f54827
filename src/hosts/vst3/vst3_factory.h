#pragma once

#include "hosts/common/create_plugin.h"
#include "hosts/vst3_api.h"

#include <bit>

inline Vst::TUID GetClassID() { return std::bit_cast<Vst::TUID>(ProductInfo.vst3ID); }

/// What the exported entry returns: the one factory, which makes instances of the one class.
Vst::IPluginFactory* GetVST3Factory();
