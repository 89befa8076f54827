#include "editor/signal/shape_drawing.h"

#include "gui/raster/shades.h"

#include <algorithm>
#include <cmath>

void DrawShape(TwDrawer& drawer, int left, int base, std::span<const double> rows, TwColor area,
               TwColor line) {
    if (rows.empty()) return;
    drawer.MoveToF({double(left), rows[0]});
    for (size_t i = 0; i < rows.size(); ++i) {
        const int x = left + int(i), y = int(std::floor(rows[i] + 0.5));
        drawer.FillRectangle({x, std::min(y, base), x, std::max(y, base)}, area);
        drawer.LineToF({double(x), rows[i]}, line);
    }
}

TwContent ShapePicture::MakeContent(std::span<const float> samples) const {
    return DrawingContent(size, [samples, *this](TwDrawer& drawer) {
        const double scale = double(drawer.GetHeight()) / size.y;
        std::vector<double> rows(drawer.GetWidth());
        for (size_t x = 0; x < rows.size(); ++x)
            rows[x] = (base - samples[x * samples.size() / rows.size()] * amplitude) * scale;
        const TwColor color = drawer.GetStdColor(TwStdColor::Shape);
        DrawShape(drawer, 0, int(base * scale), rows, Fade(color, 100), color);
    });
}
