#include "gui/graphs/envelope_preview.h"

#include "dsp/curves/envelope.h"
#include "gui/draw/bitmap_drawer.h"

#include <gtest/gtest.h>

namespace {

struct StyledDrawer : TwDrawerToTwBitmap {
    using TwDrawerToTwBitmap::TwDrawerToTwBitmap;
    TwColor GetStdColor(TwStdColor color) override { return {uint8_t(color), 0, 0, 255}; }
};

TEST(EnvelopePreview, RunsFromCornerToCorner) {
    TwEnvelope envelope;
    envelope.minY = -1;
    envelope.maxX = 4;
    envelope.AddEndPoints(-1, 1);
    TwBitmap bitmap({22, 22}, false);
    StyledDrawer drawer(bitmap);
    DrawEnvelopePreview(envelope, drawer, TwColorOp::Copy);
    EXPECT_EQ(drawer.GetPixel({1, 20}).blue, 1);
    EXPECT_EQ(drawer.GetPixel({11, 10}).blue, 1);
    EXPECT_EQ(drawer.GetPixel({20, 1}).blue, 1);
    EXPECT_EQ(drawer.GetPixel({5, 5}).blue, 0);

    TwBitmap tiny({2, 2}, false);
    StyledDrawer nothing(tiny);
    DrawEnvelopePreview(envelope, nothing, TwColorOp::Copy);
    EXPECT_EQ(nothing.GetPixel({0, 0}), TwColor());
}

} // namespace
