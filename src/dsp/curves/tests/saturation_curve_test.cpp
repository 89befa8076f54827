#include "dsp/curves/saturation_curve.h"

#include <gtest/gtest.h>

#include <cmath>

TEST(SaturationCurve, IsLinearUpToTheKneeAndEndsAtOne) {
    for (int type = -1; type <= 7; ++type) {
        for (double amount : {0.0, 0.4, 1.0}) {
            SaturationCurve curve;
            curve.Setup(type, amount);
            EXPECT_EQ(curve(0.0), 0.0);
            EXPECT_NEAR(curve(1.0 - 1e-9), 1.0, 1e-6) << type << " " << amount;
            EXPECT_EQ(curve(1e9), 1.0);
            EXPECT_EQ(curve(-0.7), -curve(0.7));
            const double gain = curve(1e-4) / 1e-4;
            if (amount > 0) {
                EXPECT_NEAR(curve(amount * 0.99) / (amount * 0.99), gain, 1e-9);
            }
            // The bend leaves the line without a corner.
            if (amount < 1) {
                EXPECT_NEAR((curve(amount + 1e-4) - curve(amount)) / 1e-4, gain, 2e-3) << type;
            }
            for (double x = 0; x < 1; x += 0.01)
                ASSERT_LT(curve(x), curve(x + 0.01) + 1e-12) << type << " " << x;
        }
    }
}

TEST(SaturationCurve, HasTheShapesItNames) {
    const double pi = M_PI;
    const double expected[] = {std::sin(pi / 4),
                               (0.5970959 - 0.15 * 0.5970959 * 0.5970959 * 1.5970959) * 0.837386354 * 1.0,
                               0.75,
                               0.8,
                               std::tanh(pi / 2) / std::tanh(pi),
                               1.5 * (2.25 + 27) / (9 * 2.25 + 27) / (3.0 * 36 / 108),
                               std::atan(pi) / std::atan(2 * pi)};
    for (int type = 0; type <= 6; ++type) {
        SaturationCurve curve;
        curve.Setup(type, 0.0);
        if (type == 1) // scaled to 1 at the top, which is where the cubic peaks
            EXPECT_NEAR(curve(0.5),
                        expected[1] / ((1.1941919 - 0.15 * 1.1941919 * 1.1941919 * 2.1941919) * 0.837386354),
                        1e-6);
        else
            EXPECT_NEAR(curve(0.5), expected[type], 1e-6) << type;
    }
}
