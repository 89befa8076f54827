#include "editor/signal/shape_drawing.h"

#include "gui/core/style.h"
#include "gui/draw/bitmap_drawer.h"
#include "gui/raster/shades.h"

#include <algorithm>
#include <cmath>

void DrawShape(TwDrawer& drawer, int left, int base, std::span<const double> rows, const ShapeLook& look) {
    if (rows.empty()) return;
    drawer.MoveToF({double(left), rows[0]});
    for (size_t i = 0; i < rows.size(); ++i) {
        const int x = left + int(i), y = int(std::floor(rows[i] + 0.5));
        drawer.FillRectangle({x, std::min(y, base), x, std::max(y, base)}, look.area, look.op);
        drawer.LineToF({double(x), rows[i]}, look.line, look.op);
    }
}

std::shared_ptr<const TwBitmap> ShapePicture::Draw(std::span<const float> samples,
                                                   const TwControl& control) const {
    const TwStyle& style = control.GetStyle();
    const TwVector2DT<int> scaled{style.ScaleX(size.x), style.ScaleY(size.y)};
    const double baseRow = double(base) * scaled.y / size.y, height = double(amplitude) * scaled.y / size.y;
    std::vector<double> rows(scaled.x);
    for (int x = 0; x < scaled.x; ++x) rows[x] = baseRow - samples[x * samples.size() / scaled.x] * height;

    const TwColor color = control.GetColor(TwStdColor::Shape);
    auto picture = std::make_shared<TwBitmap>(scaled, false, TwColor{color.blue, color.green, color.red, 0});
    TwDrawerToTwBitmap drawer(*picture);
    DrawShape(drawer, 0, int(baseRow), rows, {Fade(color, 100), color, TwColorOp::Overlay});
    return picture;
}
