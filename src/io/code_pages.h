#pragma once

#include "core/string.h"

/// A single-byte character set. Bytes below 0x80 are ASCII.
struct TwCodePage {
    const char* names[6];    // the first is its own, null behind the last
    char16_t upperHalf[128]; // U+FFFD where there is no character
};

constexpr int CodePageCount = 28;
extern const TwCodePage CodePages[CodePageCount];

namespace TwEncoding {

class Codec;

/// Null when no character set has that name.
const Codec* FindCodePage(const TwString& name);

} // namespace TwEncoding
