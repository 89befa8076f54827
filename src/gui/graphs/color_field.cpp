#include "gui/graphs/color_field.h"

TwColor ColorField::GetColor() const {
    TwColor color{0, 0, 0, 255};
    color.FromHSV(numbers.hue, numbers.saturation, numbers.value);
    return color;
}

std::array<uint8_t*, 3> ColorField::GetNumbers() {
    switch (strip) {
    case Channel::Hue: return {&numbers.saturation, &numbers.value, &numbers.hue};
    case Channel::Saturation: return {&numbers.hue, &numbers.value, &numbers.saturation};
    default: return {&numbers.hue, &numbers.saturation, &numbers.value};
    }
}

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
    ColorField shown = *this;
    if (strip == Channel::Hue) shown.numbers = {0, 255, 255};
    for (int i = 0; i < Steps; ++i) {
        *shown.GetNumbers()[2] = uint8_t(i);
        std::fill_n(pixels.Row(Steps - 1 - i), StripWidth, shown.GetColor());
    }
}

void ColorField::DrawSquare(TwBitmap& image) const {
    image.Create({Steps, Steps}, false);
    const TwPixels pixels = image.Pixels();
    ColorField shown = *this;
    const auto [across, up, level] = shown.GetNumbers();
    for (int i = 0; i < Steps; ++i)
        for (int k = 0; k < Steps; ++k) {
            *across = uint8_t(k);
            *up = uint8_t(i);
            pixels.Row(Steps - 1 - i)[k] = shown.GetColor();
        }
}
