#include "gui/pictures/built_in_style.h"

#include "core/embedded_file.h"

EMBED_FILE(uint8_t, Silver, STYLES "/Silver.twrf")
EMBED_FILE(uint8_t, Sunlight, STYLES "/Sunlight.twrf")

std::span<const BuiltInStyle> GetBuiltInStyles() {
    static const BuiltInStyle styles[] = {{"Silver", {Silver, SilverEnd}},
                                          {"Sunlight", {Sunlight, SunlightEnd}}};
    return styles;
}
