#pragma once

#include "gui/raster/geometry.h"

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

/// Of several monitors the one that holds a point, or comes next to it. There must be one.
inline const TwRect& FindNearestArea(std::span<const TwRect> areas, TwVector2DT<int> point) {
    const auto distance = [&](const TwRect& area) {
        const int64_t x = std::max({area.left - point.x, point.x - area.right, 0});
        const int64_t y = std::max({area.top - point.y, point.y - area.bottom, 0});
        return x * x + y * y;
    };
    return *std::ranges::min_element(areas, {}, distance);
}

/// What is free of each monitor. `free` is what desktops tell, one area for all: a panel at the edge of a
/// smaller monitor seems to take as much of the others.
inline std::vector<TwRect> FindFreeAreas(std::span<const TwRect> monitors, const TwRect& free) {
    std::vector<TwRect> areas;
    for (const TwRect& each : monitors) {
        TwRect area = each.Intersect(free);
        for (const TwRect& other : monitors) {
            if (other.left > each.left && other.left <= free.left) area.left = each.left;
            if (other.top > each.top && other.top <= free.top) area.top = each.top;
            if (other.right < each.right && other.right >= free.right) area.right = each.right;
            if (other.bottom < each.bottom && other.bottom >= free.bottom) area.bottom = each.bottom;
        }
        if (!area.IsEmpty()) areas.push_back(area);
    }
    return areas;
}
