#pragma once

#include "io/xml.h"

/// Random settings that make sense, because they are mixed from settings that somebody has made.
namespace TwPresetRandomizer {

/// Takes over, by the toss of a coin, parts of `source` into `target`. Uses `source` up.
void Generate(TwXMLItem& target, TwXMLItem& source);

} // namespace TwPresetRandomizer
