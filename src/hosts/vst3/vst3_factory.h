#pragma once

#include "hosts/vst3_api.h"

/// Hosts store it in their projects.
constexpr Vst::TUID OmbrelClassID = {
    {0x6E, 0x72, 0x61, 0x54, 0x65, 0x77, 0x6C, 0x6C, 0x4F, 0x6D, 0x62, 0x72, 0x4F, 0x6D, 0x62, 0x72}};

/// What the exported entry returns: the one factory, which makes instances of the one class.
Vst::IPluginFactory* GetVST3Factory();
