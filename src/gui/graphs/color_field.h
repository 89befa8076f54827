#pragma once

#include "gui/draw/bitmap.h"

#include <array>

/// A colour as people pick one: a strip shows one of hue, saturation and value, a square the other two.
///
/// It keeps its three numbers as long as they still mean the colour that it is given. So a colour that has
/// become grey or black finds back to its hue, and small steps do not get lost.
class ColorField {
public:
    enum class Channel : int32_t { Hue, Saturation, Value };
    static constexpr int Steps = 256; // along the strip, and of either side of the square
    static constexpr int StripWidth = 24;

    TwColor GetColor() const;
    void SetColor(const TwColor& color);

    TwColor::HSV numbers{};
    /// The two numbers that the square shows, across and upwards, and that of the strip.
    std::array<uint8_t*, 3> GetNumbers();
    Channel strip = Channel::Hue;

    /// Both images have 0 at the bottom, and the square also at the left.
    void DrawStrip(TwBitmap& image) const;
    void DrawSquare(TwBitmap& image) const;
};
