#include "core/exception.h"
#include "dsp/audiofile/audio_sample.h"
#include "gui/graphs/waveform_image.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

constexpr TwColor odd{255, 0, 0, 255}, even{0, 0, 255, 255};

TwAudioSample Sample(std::initializer_list<std::vector<float>> channels) {
    TwAudioSample sample;
    sample.SetSize(int(channels.size()), int(channels.begin()->size()));
    int channel = 0;
    for (const auto& data : channels) std::copy(data.begin(), data.end(), sample.GetChannel(channel++));
    return sample;
}

// White, so that everything that is drawn is darker.
TwBitmap Render(const TwAudioSample& sample, TwVector2DT<int> size, WaveformView view) {
    TwBitmap bitmap(size, false);
    for (int i = 0; i < size.x * size.y; ++i) bitmap.Pixels().pixels[i] = {255, 255, 255, 255};
    RenderWaveformImage(sample, bitmap, view, odd, even);
    return bitmap;
}

bool IsDark(const TwBitmap& bitmap, int x, int y) { return bitmap.Source().Row(y)[x].green < 128; }

// First and last dark row of a column.
std::pair<int, int> Span(const TwBitmap& bitmap, int x) {
    int first = -1, last = -1;
    for (int y = 0; y < bitmap.GetHeight(); ++y)
        if (IsDark(bitmap, x, y)) {
            last = y;
            if (first < 0) first = y;
        }
    return {first, last};
}

TEST(Waveform, SpansOfManySamples) {
    // Ten samples a column: a step up in the third column, and values beyond full scale in the last.
    std::vector<float> data(100, 0.125f);
    for (int i = 25; i < 30; ++i) data[i] = -0.5f;
    data[95] = 7;
    data[96] = std::numeric_limits<float>::quiet_NaN();
    const TwBitmap picture = Render(Sample({data}), {10, 100}, {.last = 99});
    EXPECT_EQ(Span(picture, 1), std::pair(43, 43));
    EXPECT_EQ(Span(picture, 2), std::pair(43, 75));
    EXPECT_EQ(Span(picture, 3), std::pair(43, 43));
    EXPECT_EQ(Span(picture, 9).first, 0);

    const TwBitmap folded =
        Render(Sample({data}), {10, 100}, {.last = 99, .minimum = 0, .scale = WaveformScale::Absolute});
    EXPECT_EQ(Span(folded, 2), std::pair(50, 99)) << "columns that cross 0 stand on the ground";
}

TEST(Waveform, CurvesOfFewSamples) {
    for (const bool vertical : {false, true}) {
        const TwBitmap picture = Render(Sample({{-1, 1}}), {41, 41}, {.last = 1, .vertical = vertical});
        for (const int i : {3, 20, 37})
            EXPECT_TRUE(vertical ? IsDark(picture, 40 - i, 40 - i) : IsDark(picture, i, 41 - i)) << i;
        EXPECT_FALSE(IsDark(picture, 5, 20));
        const TwBitmap single = Render(Sample({{0.5f, 9}}), {41, 41}, {.vertical = vertical});
        for (const int i : {0, 20, 40})
            EXPECT_TRUE(vertical ? IsDark(single, 10, i) : IsDark(single, i, 10)) << i;
    }
}

TEST(Waveform, ScalesAndColors) {
    const struct {
        WaveformScale scale;
        float value;
        int row; // of 100
    } cases[] = {{WaveformScale::Linear, 0.3f, 69},         {WaveformScale::Absolute, -0.3f, 69},
                 {WaveformScale::Square, -0.6f, 63},        {WaveformScale::Decibels90, 0.001f, 66},
                 {WaveformScale::Decibels120, 0.0011f, 49}, {WaveformScale::Decibels90, 1e-5f, 99}};
    for (const auto& c : cases) {
        const TwBitmap picture =
            Render(Sample({{c.value}}), {9, 120}, {.minimum = -0.2f, .maximum = 1, .scale = c.scale});
        EXPECT_EQ(Span(picture, 4).first, c.row) << int(c.scale) << " " << c.value;
    }
    const TwBitmap stereo = Render(Sample({{0.5f}, {-0.5f}}), {9, 40}, {});
    const auto at = [&](int y) { return stereo.Source().Row(y)[4]; };
    EXPECT_GT(at(10).red, at(10).blue);
    EXPECT_GT(at(30).blue, at(30).red);
}

TEST(Waveform, AnyInputStaysInside) {
    TwBitmap none;
    EXPECT_THROW(RenderWaveformImage(Sample({{1}}), none, {}, odd, even), TwException);
    const float huge = 1e30f, inf = std::numeric_limits<float>::infinity();
    std::vector<float> data{huge, -huge, inf, -inf, std::nanf(""), 0, 1, huge};
    for (const TwVector2DT<int> size : {TwVector2DT<int>{3, 5}, {30, 20}, {1, 1}})
        for (const bool vertical : {false, true})
            for (int scale = 0; scale < 5; ++scale)
                for (const float maximum : {1.0f, -1.0f, 1e-30f})
                    Render(Sample({data, data}), size,
                           {.first = -5,
                            .last = 1000,
                            .maximum = maximum,
                            .scale = WaveformScale(scale),
                            .vertical = vertical});
}

TEST(Waveform, Softens) {
    TwBitmap picture({4, 4}, false);
    for (int i = 0; i < 16; ++i) picture.Pixels().pixels[i] = {255, 255, 255, 255};
    RenderWaveformImage(Sample({{1}}), picture, {.first = 5}, odd, even);
    EXPECT_EQ(picture.Source().Row(0)[0].alpha, 255);
    EXPECT_EQ(picture.Source().Row(1)[1].alpha, 253);
}

} // namespace
