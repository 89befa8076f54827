#include "prims/control.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

TEST(Control, SseWordsAreReplacedInPart) {
    const uint32_t before = PrimsResetMxcsr();
    EXPECT_EQ(PrimsGetMxcsr(), 0x1F80u);
    EXPECT_EQ(PrimsSetMxcsrRounding(0x4000), 0x1F80u);
    const double up = PrimsRoundToInt_f64(2.1), positive = PrimsRoundToInt_f64(-0.4);
    EXPECT_EQ(PrimsSetMxcsrMasked(0x2040, 0x6040), 0x1F80u | 0x4000 | (PrimsGetMxcsr() & 0x3F));
    const double down = PrimsRoundToInt_f64(2.9);
    EXPECT_EQ(PrimsGetMxcsr() & 0x6040, 0x2040u);
    PrimsSetMxcsr(before);
    EXPECT_EQ(up, 3);
    EXPECT_FALSE(std::signbit(positive));
    EXPECT_EQ(down, 2);
    EXPECT_TRUE(PrimsHasDaz());
}

TEST(Control, X87WordsKeepTheirMeaning) {
    const uint16_t before = PrimsGetX87Control();
    for (const uint32_t rounding : {0u, +PrimsFpDown, +PrimsFpUp, +PrimsFpTowardsZero})
        for (const uint32_t precision : {0u, +PrimsFp53Bits, +PrimsFp24Bits}) {
            const uint32_t word = rounding | precision | PrimsFpInexact | PrimsFpInvalid | PrimsFpDenormal |
                                  PrimsFpZeroDivide | PrimsFpOverflow | PrimsFpUnderflow;
            EXPECT_EQ(PrimsControlFpX87(word, ~0u), word);
            EXPECT_EQ(PrimsControlFpX87(0, 0), word);
        }
    EXPECT_EQ(PrimsGetX87Control() & 0xF3F, 0xC3F); // 24 bits, towards zero, no traps
    EXPECT_EQ(PrimsSetX87ControlIfChanged(0x400, 0xC00) & 0xC00, 0xC00);
    EXPECT_EQ(PrimsSetX87ControlMasked(0xFFFF, 0x300) & 0xF00, 0x400);
    EXPECT_EQ(PrimsGetX87Control() & 0xF00, 0x700);
    PrimsSetX87Control(before);

    PrimsClearFpX87();
    volatile long double zero = 0, one = 1;
    volatile const long double quotient = one / zero;
    EXPECT_TRUE(std::isinf(quotient));
    EXPECT_EQ(PrimsStatusFpX87(), +PrimsFpZeroDivide);
    EXPECT_EQ(PrimsClearFpX87(), +PrimsFpZeroDivide);
    EXPECT_EQ(PrimsStatusFpX87(), 0u);
}

TEST(Control, DoublesAreToldApartAndRounded) {
    constexpr double inf = std::numeric_limits<double>::infinity(),
                     nan = std::numeric_limits<double>::quiet_NaN();
    EXPECT_TRUE(PrimsIsNan_f64(nan));
    EXPECT_FALSE(PrimsIsNan_f64(inf));
    EXPECT_FALSE(PrimsIsFinite_f64(-inf) || PrimsIsFinite_f64(nan));
    EXPECT_TRUE(PrimsIsFinite_f64(1e308));
    EXPECT_EQ(PrimsRoundToInt_f64(2.5), 2);
    EXPECT_EQ(PrimsRoundToInt_f64(-3.5), -4);
    EXPECT_EQ(PrimsRoundToInt_f64(1e300), 1e300);
    EXPECT_EQ(PrimsRoundToInt_f64(-inf), -inf);
    EXPECT_TRUE(std::isnan(PrimsRoundToInt_f64(nan)));
}

} // namespace
