#pragma once

#include "gui/draw/drawer.h"

#include <span>

/// How a curve is drawn above the area between it and a base.
struct ShapeLook {
    TwColor area, line;
    TwColorOp op;
};

/// `rows` has the height of the curve in each column from `left` on, downwards.
void DrawShape(TwDrawer& drawer, int left, int base, std::span<const double> rows, const ShapeLook& look);
