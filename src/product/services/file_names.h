#pragma once

#include "io/xml.h"

/// Leaves only the names of the files that settings refer to: their folders tell who the user is. Also inside
/// of compressed presets; throws when one of these is damaged. False when there were no folders.
bool RemoveFolders(TwXMLItem& settings);
