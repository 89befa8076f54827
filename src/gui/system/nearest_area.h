#pragma once

#include "gui/raster/geometry.h"

#include <cstdint>
#include <span>

/// Of several monitors the one that holds a point, or comes next to it. There must be one.
inline const TwRect& FindNearestArea(std::span<const TwRect> areas, TwVector2DT<int> point) {
    const auto distance = [&](const TwRect& area) {
        const int64_t x = std::max({area.left - point.x, point.x - area.right, 0});
        const int64_t y = std::max({area.top - point.y, point.y - area.bottom, 0});
        return x * x + y * y;
    };
    return *std::ranges::min_element(areas, {}, distance);
}
