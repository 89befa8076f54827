#include "plugin/ceiling.h"

#include <gtest/gtest.h>
#include <vector>

namespace {

using Sound = std::vector<float>;

/// Two channels of a tone, the second at half the level, and the largest samples that come out of the first.
Sound PlayTone(TwCeiling& ceiling, double level, int tenths, int block = 32) {
    Sound peaks;
    int time = 0;
    for (int k = 0; k < tenths; ++k) {
        float peak = 0.0f;
        for (int done = 0; done < 4800; done += block) {
            Sound left(block), right(block);
            for (int i = 0; i < block; ++i, ++time) {
                left[i] = float(level * std::sin(0.05 * time));
                right[i] = 0.5f * left[i];
            }
            float* const sound[] = {left.data(), right.data()};
            ceiling.Apply(sound, 2, block);
            for (int i = 0; i < block; ++i) {
                EXPECT_FLOAT_EQ(right[i], 0.5f * left[i]);
                peak = std::max(peak, std::fabs(left[i]));
            }
        }
        peaks.push_back(peak);
    }
    return peaks;
}

TEST(TwCeiling, HoldsBackABurst) {
    TwCeiling ceiling;
    EXPECT_NEAR(PlayTone(ceiling, 9.0, 1)[0], 9.0, 1e-3); // untouched
    EXPECT_LT(PlayTone(ceiling, 1000.0, 1)[0], 12.0);
    EXPECT_NEAR(PlayTone(ceiling, 1.0, 2)[1], 1.0, 1e-3); // and nothing is left of it
}

TEST(TwCeiling, LetsALoudSoundGrowToItsLevel) {
    TwCeiling ceiling, other;
    const Sound peaks = PlayTone(ceiling, 30.0, 20);
    EXPECT_TRUE(std::ranges::is_sorted(peaks.begin(), peaks.begin() + 15));
    EXPECT_NEAR(peaks.back(), 30.0, 0.1);
    EXPECT_EQ(peaks, PlayTone(other, 30.0, 20, 480));
}

// Such as drums whose track is turned down in the host.
TEST(TwCeiling, LetsLoudHitsPassAfterAFew) {
    TwCeiling ceiling;
    float hit = 0.0f;
    for (int i = 0; i < 5; ++i) {
        hit = PlayTone(ceiling, 25.0, 1)[0];
        PlayTone(ceiling, 0.0, 4);
    }
    EXPECT_NEAR(hit, 25.0, 0.1);
}

} // namespace
