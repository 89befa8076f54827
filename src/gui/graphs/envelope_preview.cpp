#include "gui/graphs/envelope_preview.h"

#include "dsp/curves/envelope.h"
#include "dsp/curves/envelope_computer.h"
#include "gui/draw/drawer.h"

void DrawEnvelopePreview(const TwEnvelope& envelope, TwDrawer& drawer, TwColorOp op) {
    constexpr TwStdColor shape{1};
    const int width = drawer.GetWidth() - 2, height = drawer.GetHeight() - 2;
    if (width < 1 || height < 1) return;
    const TwColor color = drawer.GetStdColor(shape);

    TwEnvelopeComputer computer;
    computer.Build(envelope);
    std::vector<double> values(width);
    computer.Render(values.data(), envelope.minX, (envelope.maxX - envelope.minX) / width, width);
    const auto y = [&](double value) {
        return height - (value - envelope.minY) * height / (envelope.maxY - envelope.minY);
    };
    drawer.MoveToF({1, y(values[0])});
    for (int i = 0; i < width; ++i) drawer.LineToF({i + 1.0, y(values[i])}, color, op);
}
