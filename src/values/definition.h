#pragma once

#include "values/value.h"

#include <memory>

/// Makes the value that an element of an XML-built window describes:
///
///     <value type="volume" id="Gain" min="0" max="2" default="1"/>
///
/// Null for an unknown type; an element without type throws.
std::unique_ptr<TwValue> CreateValue(const TwXMLItem& element);
