#include "prims/math/frame.h"
#include "prims/math/tables.h"
#include "prims/math/vector_math.h"

#include <limits>

using namespace vector_math;

namespace {

constexpr double ln2High = 0x1.62E42FEFA38p-1; // 42 bits, so its products with exponents are exact
constexpr double ln2Low = 0x1.EF35793C7673p-45;

// x = 2^exponent * significand, with the table entry whose reciprocal brings the significand close to 1.
struct LnParts {
    double exponent, significand;
    const LnEntry& entry;

    explicit LnParts(double x)
        : exponent(int32_t(highWord(x) - 0x3FE7FC00) >> 20),
          significand(doubleOf((bitsOf(x) & 0xFFFFFFFFFFFFF) | 0x3FF0000000000000)),
          entry(lnTable[((highWord(x) & 0xFFC00) + 0x400) >> 11]) {}
};

// Denormal numbers are scaled to normal ones, and the logarithm of the scale is taken off before the large
// part of the result comes in.
template<class Formula> struct Ln : Unary<double> {
    static double plain(double x, bool&) { return Formula::ln(x, 0); }
    static Element<double> element(double x) {
        constexpr double infinity = std::numeric_limits<double>::infinity();
        constexpr double scale = 0x1p52, lnOfScale = 0x1.205966F2B4F12p+5;
        const uint64_t bits = bitsOf(x);
        if (isNan(x) || bits == bitsOf(infinity)) return {x};
        if (bits << 1 == 0) return {-infinity, PrimsSingularity};
        if (bits >> 63) return {doubleOf(0xFFF8000000000000), PrimsDomain};
        return {isPositiveNormal(x) ? Formula::ln(x, 0) : Formula::ln(x * scale, lnOfScale)};
    }
};

struct AccurateLn {
    static double ln(double x, double lnOfScale) {
        const LnParts parts(x);
        const double m = parts.significand, mHigh = doubleOf(bitsOf(m) & 0xFFFFFFFF00000000),
                     mLow = m - mHigh;
        const double rHigh = mHigh * parts.entry.reciprocal - 1, rLow = mLow * parts.entry.reciprocal;
        const double r = rLow + rHigh;
        double high = rHigh + (parts.exponent * ln2High + parts.entry.high);
        const double low = parts.exponent * ln2Low + parts.entry.low;
        double rest = rLow;
        if (low == 0) high += rLow, rest = 0; // close to 1 the result is r and little more
        const double series =
            (((0x1.9999B39037E04p-3 * r - 0x1.00000D588D052p-2) * r + 0x1.555555555512Ap-2) * r -
             0x1.FFFFFFFFFFCA9p-2) *
            r * r;
        double sum = series + low + rest;
        if (lnOfScale != 0) sum -= lnOfScale;
        return sum + high;
    }
};

struct ShortLn {
    static double ln(double x, double lnOfScale) {
        const LnParts parts(x);
        const double r = parts.entry.reciprocal * parts.significand - 1;
        double series = r + r * r * -0.5;
        if (lnOfScale != 0) series -= lnOfScale;
        return (parts.exponent * ln2High + parts.entry.ln) + series;
    }
};

struct Log10 : Unary<float> {
    static float plain(float x, bool&) { return log10(x, 0); }
    static Element<float> element(float x) {
        constexpr float infinity = std::numeric_limits<float>::infinity();
        if (isNan(x) || x == infinity) return {x};
        if (x == 0) return {-infinity, PrimsSingularity};
        if (x < 0) return {negativeNan, PrimsDomain};
        return {isPositiveNormal(x) ? log10(x, 0) : log10(x * 0x1p23f, 0x1.BB1DBCp+2f)};
    }

private:
    static float log10(float x, float logOfScale) {
        constexpr float c = 111 / 256.0f, log2High = 0.3125f, log2Low = -0x1.77D95Ep-7f;
        const uint32_t bits = bitsOf(x);
        const Log10Entry& entry = log10Table[((bits & 0x7F8000) + 0x8000) >> 16];
        const float exponent = float(int32_t(bits - 0x3F3F8000) >> 23);
        const float m = floatOf((bits & 0x7FFFFF) | 0x3F800000), mHigh = floatOf(bitsOf(m) & 0xFFFF8000);
        const float rest = (m - mHigh) * entry.quotient, difference = mHigh * entry.quotient - c;
        const float low = log2Low * exponent + entry.low;
        const float u = rest + difference;
        const float high = difference + (log2High * exponent + entry.high);
        const float series =
            ((-0x1.8931D0p+1f * u + 0x1.C6A13Ep+0f) * u - 0x1.27AF2Ep+0f) * u + 0x1.A7A6CCp-10f;
        if (low == 0) return u * series + (high + rest); // close to 1
        float sum = (u * series + low) + rest;
        if (logOfScale != 0) sum -= logOfScale;
        return sum + high;
    }
};

struct ShortLog10 : Unary<float> {
    static float plain(float x, bool&) { return log10(x); }
    static Element<float> element(float x) {
        constexpr float scale = 0x1p126f;
        if (isNan(x) || x == std::numeric_limits<float>::infinity()) return {x * scale};
        if (x <= 0) return Log10::element(x);
        return {isPositiveNormal(x) ? log10(x) : log10(x * scale) - 0x1.2F7030p+5f};
    }

private:
    static float log10(float x) {
        const uint32_t fraction = bitsOf(x) & 0x7FFFFF;
        const bool halved = fraction >= 0x3504F3; // from the square root of 2 on
        const float t = floatOf(fraction | (halved ? 0x3F000000 : 0x3F800000)) - 1;
        const float exponent = float(int(bitsOf(x) >> 23 & 0xFF) + halved - 127);
        const float series =
            ((((0x1.3C68B4p-4f * t - 0x1.E4E7DAp-4f) * t + 0x1.2B54F2p-3f) * t - 0x1.BC2774p-3f) * t +
             0x1.BCB35Ep-2f) *
            t;
        return series + exponent * 0x1.344136p-2f;
    }
};

} // namespace

PrimsStatus VecLn_f64(const double* src, double* dst, int len) {
    const Arrays<double> arrays{src, src, dst, dst};
    return PrimsCpuLevel == 4 ? open<Ln<AccurateLn>>(arrays, len) : guarded<Ln<AccurateLn>>(arrays, len);
}

PrimsStatus VecLnAlt_f64(const double* src, double* dst, int len) {
    const Arrays<double> arrays{src, src, dst, dst};
    return PrimsCpuLevel == 0 ? guarded<Ln<AccurateLn>>(arrays, len) : open<Ln<ShortLn>>(arrays, len);
}

PrimsStatus VecLog10_f32(const float* src, float* dst, int len) {
    return guarded<Log10>({src, src, dst, dst}, len);
}

PrimsStatus VecLog10Alt_f32(const float* src, float* dst, int len) {
    const Arrays<float> arrays{src, src, dst, dst};
    return PrimsCpuLevel == 0 ? guarded<Log10>(arrays, len) : guarded<ShortLog10>(arrays, len);
}
