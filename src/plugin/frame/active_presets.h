#pragma once

#include "io/xml.h"

#include <vector>

/// A complete setting of the plug-in that came with it.
struct TwActivePreset {
    TwString name;
    TwXMLItem preset; // as presets/tree.h knows them
};

/// The presets in the user's file "<product>presets.active". Most products have none.
std::vector<TwActivePreset> ReadActivePresets(const TwString& product);
