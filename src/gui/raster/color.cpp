#include "gui/raster/color.h"

#include "core/string.h"

TwColor TwColor::FromHexString(const TwString& text) {
    const auto value = uint64_t(text.ToInt64(16));
    const uint32_t rgba = uint32_t(text.Length() == 8 ? value : value << 8 | 255);
    return {uint8_t(rgba >> 8), uint8_t(rgba >> 16), uint8_t(rgba >> 24), uint8_t(rgba)};
}
