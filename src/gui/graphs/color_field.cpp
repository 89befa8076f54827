#include "gui/graphs/color_field.h"

namespace {

TwColor MakeColor(const TwColor::HSV& numbers) {
    TwColor color{0, 0, 0, 255};
    color.FromHSV(numbers.hue, numbers.saturation, numbers.value);
    return color;
}

} // namespace

TwColor ColorField::GetColor() const { return MakeColor(numbers); }

void ColorField::SetColor(const TwColor& color) {
    const TwColor own = GetColor();
    if (own.red == color.red && own.green == color.green && own.blue == color.blue) return;
    const TwColor::HSV found = color.ToHSV();
    if (found.saturation > 0) numbers.hue = found.hue;
    if (found.value > 0) numbers.saturation = found.saturation;
    numbers.value = found.value;
}

void ColorField::DrawStrip(TwBitmap& image) const {
    image.Create({StripWidth, Steps}, false);
    const TwPixels pixels = image.Pixels();
    for (int i = 0; i < Steps; ++i) {
        const auto step = uint8_t(i);
        const TwColor color = strip == Channel::Hue ? MakeColor({step, 255, 255})
                              : strip == Channel::Saturation
                                  ? MakeColor({numbers.hue, step, numbers.value})
                                  : MakeColor({numbers.hue, numbers.saturation, step});
        std::fill_n(pixels.Row(Steps - 1 - i), StripWidth, color);
    }
}

void ColorField::DrawSquare(TwBitmap& image) const {
    image.Create({Steps, Steps}, false);
    const TwPixels pixels = image.Pixels();
    for (int i = 0; i < Steps; ++i)
        for (int k = 0; k < Steps; ++k) {
            const auto x = uint8_t(k), y = uint8_t(i);
            pixels.Row(Steps - 1 - i)[k] = strip == Channel::Hue ? MakeColor({numbers.hue, x, y})
                                           : strip == Channel::Saturation
                                               ? MakeColor({x, numbers.saturation, y})
                                               : MakeColor({x, y, numbers.value});
        }
}
