#include "prims/math/frame.h"
#include "prims/math/vector_math.h"

#include <math.h>

using namespace vector_math;

namespace {

struct Pair {
    float sine, cosine;
};

// The angle less the nearest multiple of a quarter turn, and the two last bits of that multiple.
struct Quadrant {
    float number;
    uint32_t bits;

    explicit Quadrant(float x) {
        constexpr float shifter = 0x1.8p23f; // leaves the nearest whole number in the lowest bits
        const float shifted = x * 0x1.45F306p-1f + shifter;
        number = shifted - shifter;
        bits = bitsOf(shifted);
    }
    Pair pairOf(float sine, float cosine) const {
        const uint32_t odd = bits & 1;
        const auto signedBy = [](float x, uint32_t bit) { return floatOf(bitsOf(x) ^ (bit & 2) << 30); };
        return {signedBy(odd ? cosine : sine, bits - odd), signedBy(odd ? sine : cosine, bits + odd)};
    }
};

// Polynomials for angles up to 10000, in double or single precision; the C library for the others.
template<class Polynomials> struct SinCos {
    using Value = float;
    using Input = float;
    using Output = Pair;
    static float read(const Arrays<float>& arrays, ptrdiff_t i) { return arrays.src1[i]; }
    static void write(const Arrays<float>& arrays, ptrdiff_t i, Pair value) {
        arrays.dst1[i] = value.sine, arrays.dst2[i] = value.cosine;
    }
    static bool ordinary(float x) { return magnitude(x) <= bitsOf(10000.0f); }
    static Pair plain(float x, bool&) { return Polynomials::plain(x); }
    static Element<Pair> element(float x) {
        if (magnitude(x) == 0x7F800000) return {{negativeNan, negativeNan}, PrimsDomain};
        if (isNan(x)) return {{x + x, x + x}};
        double sine, cosine;
        sincos(x, &sine, &cosine); // not sincosf, which is off by a bit for one large angle in a hundred
        return {{float(sine), float(cosine)}};
    }
};

struct InDouble {
    static Pair plain(float x) {
        const Quadrant quadrant(x);
        const double n = quadrant.number;
        const double r = (n * -0x1.921FB54440000p+0 + x) - n * 0x1.68C234C4C6629p-39, r2 = r * r;
        const double sine =
            (((-0x1.9943E0FBEA90Ap-13 * r2 + 0x1.11073AFCE563Fp-7) * r2 - 0x1.55554527AF340p-3) * r2 + 1) * r;
        const double cosine =
            (((0x1.99EB9C49F772Ep-16 * r2 - 0x1.6C0C33A81BD97p-10) * r2 + 0x1.55554A115B568p-5) * r2 - 0.5) *
                r2 +
            1;
        return quadrant.pairOf(float(sine), float(cosine));
    }
};

struct InSingle {
    static Pair plain(float x) {
        const Quadrant quadrant(x);
        const float n = quadrant.number;
        const float r = ((x - n * 0x1.92p+0f) - n * 0x1.FB4p-12f) - n * 0x1.4442D2p-24f, r2 = r * r;
        const float sine = ((0x1.0B7E92p-7f * r2 - 0x1.554428p-3f) * r2 + 1) * r;
        const float cosine = (0x1.4B6F86p-5f * r2 - 0x1.FFC13Cp-2f) * r2 + 1;
        return quadrant.pairOf(sine, cosine);
    }
};

} // namespace

PrimsStatus VecSinCos_f32(const float* src, float* sinDst, float* cosDst, int len) {
    const int group = PrimsCpuLevel == 0 ? 4 : 8;
    return guarded<SinCos<InDouble>>({src, src, sinDst, cosDst}, len, {true, group, group, "SinCos"});
}

PrimsStatus VecSinCosAlt_f32(const float* src, float* sinDst, float* cosDst, int len) {
    if (PrimsCpuLevel == 0) return VecSinCos_f32(src, sinDst, cosDst, len);
    return guarded<SinCos<InSingle>>({src, src, sinDst, cosDst}, len, {true, 8, 8, "SinCosAlt"});
}
