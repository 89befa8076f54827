#include "dsp/filters/filter.h"

#include "core/exception.h"
#include "core/tests/print.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace TwAudioFilters;

namespace {

double MagnitudeDb(const Filter<double>& filter, double frequency) {
    const TwComplex h = filter.Response(2 * M_PI * frequency / filter.sampleRate);
    return 20 * std::log10(std::hypot(h.re, h.im));
}

struct ShapeCase {
    FilterType type;
    double gain, q;
    double low, center, high; // dB at 10 Hz, 1 kHz, 20 kHz
};

TEST(FilterDesign, HasTheShapeOfItsType) {
    const double none = -30.0; // and below
    const ShapeCase cases[] = {
        {Peak, 6, 1, 0, 6, 0},
        {LowShelf, 6, 0.7071, 6, 3, 0},
        {HighShelf, 6, 0.7071, 0, 3, 6},
        {LowPass, 0, 0.7071, 0, -3.01, none},
        {HighPass, 0, 0.7071, none, -3.01, 0},
        {BandPass, 10, 10, none, 0, none},
        {Notch, 0, 10, 0, none, 0},
        {AllPass, 0, 1, 0, 0, 0},
        {AllPass6, 0, 1, 0, 0, 0},
    };
    for (const ShapeCase& c : cases) {
        Filter<double> filter;
        filter.Design(c.type, c.gain, 1000, 48000, c.q);
        const double expected[] = {c.low, c.center, c.high}, at[] = {10, 1000, 20000};
        for (int i = 0; i < 3; ++i) {
            const double level = MagnitudeDb(filter, at[i]);
            if (expected[i] == none)
                EXPECT_LT(level, none) << "type " << c.type << " at " << at[i];
            else
                EXPECT_NEAR(level, expected[i], 0.1) << "type " << c.type << " at " << at[i];
        }
    }
    // First-order slopes are matched at the ends, not in the middle.
    for (FilterType type : {LowPass6, HighPass6}) {
        Filter<double> filter;
        filter.Design(type, 0, 1000, 48000, 1);
        EXPECT_NEAR(MagnitudeDb(filter, type == LowPass6 ? 10 : 24000), 0, 0.01);
        EXPECT_NEAR(MagnitudeDb(filter, type == LowPass6 ? 4000 : 250), -12.3, 0.5);
    }
}

TEST(FilterDesign, IsStableAtEveryFrequency) {
    for (int type = 0; type < FilterTypeCount; ++type) {
        for (double frequency : {-5.0, 0.0, 1.0, 4000.0, 16000.0, 20000.0, 1e9, std::nan("")}) {
            Filter<double> filter;
            filter.Design(FilterType(type), 12, frequency, 32000, 3.6);
            // Both poles lie inside the unit circle.
            EXPECT_LT(std::fabs(filter.c2), 1.0) << type << " at " << frequency;
            EXPECT_LT(std::fabs(filter.c1), 1.0 - filter.c2) << type << " at " << frequency;
        }
    }
}

TEST(FilterDesign, RefusesUnknownTypes) {
    Filter<double> filter;
    filter.Design(BandPass, 0, 1000, 48000, 1);
    const double b0 = filter.b0;
    try {
        filter.Design(FilterType(11), 0, 1000, 48000, 1);
        FAIL();
    } catch (const TwException& e) {
        EXPECT_EQ(e.message, "Invalid filter type.");
        EXPECT_EQ(e.code, 2u);
    }
    EXPECT_EQ(filter.version, 2u);
    EXPECT_EQ(filter.b0, b0);
}

TEST(ComplexNumber, Divides) {
    TwComplex quotient{1, 0};
    quotient /= {0, 2};
    EXPECT_EQ(quotient.re, 0.0);
    EXPECT_EQ(quotient.im, -0.5);
    quotient = {3, 4};
    EXPECT_THROW((quotient /= {0, 0}), TwException);
    EXPECT_EQ(quotient.re, 3.0);
    quotient /= {1e300, 1e300}; // the squares overflow
    EXPECT_DOUBLE_EQ(quotient.re, 3.5e-300);
}

TEST(FilterNames, TellTheSlope) {
    EXPECT_EQ(GetFilterTypeDisplayName(LowPass, 1, " "), "Low-pass (12 dB/oct)");
    EXPECT_EQ(GetFilterTypeDisplayName(HighPass6, 3, " "), "High-pass (18 dB/oct)");
    EXPECT_EQ(GetFilterTypeDisplayName(Notch, 3, " "), "Notch");
    EXPECT_EQ(GetFilterTypeName(AllPass6), "AllPass");
}

} // namespace
