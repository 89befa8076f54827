// Every function with every operation, on pieces of an image and with any geometry.

#include "gui/raster/tests/canvas.h"

#include "gui/raster/blits.h"
#include "gui/raster/lines.h"
#include "gui/raster/shapes.h"

#include <climits>
#include <functional>
#include <gtest/gtest.h>
#include <limits>

namespace {

struct Picture {
    Canvas canvas{37, 23};
    std::vector<uint8_t> coverage;
    Picture() {
        canvas.Noise(2);
        for (int i = 0; i < 37 * 23; ++i) coverage.push_back(uint8_t(i % 4 ? canvas.memory[i].blue : 0));
    }
    TwMaskPixels Mask(bool skip) const { return {coverage.data(), 37, 37, 23, skip}; }
};

// `number` gives the next coordinate, `real` the next floating one.
void Draw(int function, const TwPixels& t, const Picture& picture, TwColorOp op,
          const std::function<int()>& number, const std::function<double()>& real) {
    const TwColor color{200, 30, 90, 170}, other{0, 255, 10, 255};
    const TwSourcePixels source = picture.canvas.view;
    const auto point = [&] { return TwVector2DT<int>{number(), number()}; };
    const auto rect = [&] { return TwRect{number(), number(), number(), number()}; };
    switch (function) {
    case 0: return RasterFillRectangle(t, rect(), color, op);
    case 1: return RasterFillGradient(t, rect(), color, other, true, op);
    case 2: return RasterFillGradient(t, rect(), color, other, false, op);
    case 3: return RasterRectangle(t, rect(), color, op);
    case 4: return RasterRoundRectangle(t, rect(), number(), color, op);
    case 5: return RasterFillRoundRectangle(t, rect(), number(), color, op);
    case 6: return RasterCircle(t, point(), number(), color, op);
    case 7: return RasterFillCircle(t, point(), number(), color, op);
    case 8: return RasterFillPolygon(t, std::vector{point(), point(), point(), point(), point()}, color, op);
    case 9: return RasterLine(t, point(), point(), color, op);
    case 10: return RasterLineF(t, {real(), real()}, {real(), real()}, color, op);
    case 11: return RasterDottedLine(t, point(), point(), {color, other});
    case 12: return RasterBitBlt(t, rect(), source, point(), 200, op);
    case 13: return RasterPatBlt(t, rect(), source, rect(), 200, op);
    case 14: return RasterStretchBlt(t, rect(), source, rect(), 200, op);
    case 15: return RasterStretchBltH(t, rect(), source, rect(), 200, op);
    case 16: return RasterStretchBltV(t, rect(), source, rect(), 200, op);
    case 17: return RasterAlphaMask(t, rect(), picture.Mask(true), point(), color, op);
    default: return RasterAlphaMask(t, rect(), picture.Mask(false), point(), color, op);
    }
}
constexpr int functions = 19;

// What a control shows must not depend on which part of it was repainted last.
TEST(Scene, PiecesEqualTheWhole) {
    const Picture picture;
    const int width = 90, height = 60;
    const std::vector<TwRect> cuts[] = {
        {{0, 0, 44, 59}, {45, 0, 45, 59}, {46, 0, 89, 20}, {46, 21, 89, 21}, {46, 22, 89, 59}},
        {{0, 0, 89, 30}, {0, 31, 60, 59}, {61, 31, 89, 59}},
    };
    std::mt19937 random(7);
    for (int round = 0; round < 3040; ++round) {
        const int function = round % functions;
        const TwColorOp op = TwColorOp(1 + round / functions % 16);
        const unsigned seed = random();
        // Mostly upright rectangles of the size of the image, now and then far larger ones.
        const int reach = round % 5 == 0 ? 5000 : 40;
        const auto draw = [&](const TwPixels& target) {
            std::mt19937 geometry(seed);
            int count = 0;
            const auto number = [&] {
                return int(geometry() % (90 + 2 * reach)) - reach + (count++ % 4 > 1 ? reach : 0);
            };
            Draw(function, target, picture, op, number, [&] { return number() + geometry() % 8 / 8.0; });
        };
        Canvas whole(width, height, round / 7 % 2);
        whole.Noise(seed);
        Canvas pieces = whole;
        draw(whole.view);
        for (const TwRect& piece : cuts[round % 2]) {
            pieces.view.clip = piece;
            draw(pieces.view);
        }
        ASSERT_EQ(whole.memory, pieces.memory) << "function " << function << ", operation " << int(op);
    }
}

TEST(Scene, AnyGeometryStaysInside) {
    const Picture picture;
    const int numbers[] = {INT_MIN, INT_MIN + 1, -1 << 30, -70000,  -46341,      -20,    -1,
                           0,       1,           2,        7,       15,          22,     36,
                           50,      46341,       65536,    1 << 30, INT_MAX - 1, INT_MAX};
    const double reals[] = {0,
                            -0.0,
                            0.5,
                            7,
                            12.25,
                            -3,
                            1e-300,
                            1e9,
                            -1e9,
                            1e30,
                            -1e300,
                            1e308,
                            std::numeric_limits<double>::infinity(),
                            -std::numeric_limits<double>::infinity(),
                            std::numeric_limits<double>::quiet_NaN()};
    std::mt19937 random(11);
    const auto number = [&] { return numbers[random() % std::size(numbers)]; };
    const auto real = [&] { return reals[random() % std::size(reals)]; };
    for (int round = 0; round < 8000; ++round) {
        Canvas canvas(40, 24, round % 2);
        canvas.Noise(round);
        const Canvas before = canvas;
        canvas.view.clip = round % 3 ? TwRect{5, 3, 20, 17} : TwRect{number(), number(), number(), number()};
        const TwRect allowed = canvas.view.Visible();
        const int function = round % functions;
        Draw(function, canvas.view, picture, TwColorOp(random() % 18), number, real);
        const int pitch = int(canvas.view.pitch);
        for (int i = 0; i < int(canvas.memory.size()); ++i) {
            if (allowed.Contains(i % pitch - Canvas::margin, i / pitch - Canvas::margin)) continue;
            ASSERT_EQ(canvas.memory[i], before.memory[i]) << "function " << function << " outside the clip";
        }
    }
}

} // namespace
