#pragma once

#include "io/xml.h"

/// Leaves only the names of the files that settings refer to: their folders tell who the user is. Also inside
/// of compressed presets; throws when one of these is damaged.
void RemoveFolders(TwXMLItem& settings);
