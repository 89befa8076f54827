#pragma once

#include "core/string.h"

#include <ostream>

/// Lets failing tests show the text.
inline void PrintTo(const TwString& text, std::ostream* out) { *out << '"' << text.ToUtf8() << '"'; }
