#include "gui/graphs/envelope_preview.h"

#include "dsp/curves/envelope.h"
#include "dsp/curves/envelope_computer.h"
#include "gui/core/style.h"
#include "gui/draw/bitmap_drawer.h"
#include "gui/raster/shades.h"
#include "io/store.h"
#include "io/xml.h"

#include <cmath>

namespace {

class StyledBitmapDrawer : public TwDrawerToTwBitmap {
public:
    StyledBitmapDrawer(TwBitmap& target, const TwControl& control)
        : TwDrawerToTwBitmap(target), control_(control) {}
    TwColor GetStdColor(TwStdColor color) override { return control_.GetColor(color); }

private:
    const TwControl& control_;
};

} // namespace

void DrawEnvelopePreview(const TwEnvelope& envelope, TwDrawer& drawer, TwColorOp op) {
    const int width = drawer.GetWidth() - 2, height = drawer.GetHeight() - 2;
    if (width < 1 || height < 1) return;
    const TwColor color = drawer.GetStdColor(TwStdColor::Shape);

    TwEnvelopeComputer computer;
    computer.Build(envelope);
    std::vector<double> values(width);
    computer.Render(values.data(), envelope.minX, (envelope.maxX - envelope.minX) / std::max(width - 1, 1),
                    width);
    const auto y = [&](double value) {
        return height - (value - envelope.minY) * height / (envelope.maxY - envelope.minY);
    };
    drawer.MoveToF({1, y(values[0])});
    for (int i = 0; i < width; ++i) drawer.LineToF({i + 1.0, y(values[i])}, color, op);
}

bool HasSameRanges(const TwXMLItem& preset, const TwEnvelope& edited) {
    // Stored numbers have twelve digits.
    const auto isSame = [&](const char* name, double value, double length) {
        const TwString stored = preset.GetAttribute(TwString::Literal(name), TwString::FromDouble(value, 6));
        return std::fabs(TwNumberFormat::ParseDouble(stored) - value) <= 1e-9 * length;
    };
    const double width = edited.maxX - edited.minX, height = edited.maxY - edited.minY;
    return isSame("minx", edited.minX, width) && isSame("maxx", edited.maxX, width) &&
           isSame("miny", edited.minY, height) && isSame("maxy", edited.maxY, height);
}

std::shared_ptr<const TwBitmap> DrawEnvelopePreset(const TwXMLItem& preset, const TwEnvelope& edited,
                                                   const TwControl& control) {
    if (!HasSameRanges(preset, edited)) return nullptr;

    TwEnvelope envelope;
    envelope.minX = edited.minX;
    envelope.maxX = edited.maxX;
    envelope.minY = edited.minY;
    envelope.maxY = edited.maxY;
    TwXMLItem source = preset;
    envelope.Store(TwStoreContext(false, &source));

    const TwStyle& style = control.GetStyle();
    TwColor ground = control.GetColor(TwStdColor::Blue);
    const TwColor frame = Fade(ground, 32);
    ground.alpha = 0;
    const TwVector2DT<int> size{style.ScaleX(48), style.ScaleY(48)};
    auto picture = std::make_shared<TwBitmap>(size, false, ground);
    StyledBitmapDrawer drawer(*picture, control);
    drawer.Rectangle({0, 0, size.x - 1, size.y - 1}, frame, TwColorOp::Copy);
    if (!envelope.points.IsEmpty()) DrawEnvelopePreview(envelope, drawer, TwColorOp::Overlay);
    return picture;
}
