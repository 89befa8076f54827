#include "gui/raster/rows.h"

#include "gui/raster/blend.h"
#include "gui/raster/quad.h"

#include <cstring>
#include <utility>

namespace {

int Weight(int alpha, int factor) { return (alpha + 1) * factor >> 8; }

template<TwColorOp Op> void Solid(TwColor* d, int n, TwColor colour, int coverage) {
    const int a = Weight(colour.alpha, coverage);
    for (int i = 0; i < n; ++i) Blend<Op>(d[i], colour, a);
}

template<TwColorOp Op> void Cover(TwColor* d, const uint8_t* coverage, int n, TwColor colour) {
    for (int i = 0; i < n; ++i) Blend<Op>(d[i], colour, Weight(colour.alpha, coverage[i]));
}

template<TwColorOp Op> void Source(TwColor* d, const TwColor* s, int n, int globalAlpha) {
    for (int i = 0; i < n; ++i) Blend<Op>(d[i], s[i], Weight(s[i].alpha, globalAlpha));
}

// Alphablend and Copy draw nearly everything there is, so they go four pixels at a time.

// The plain rule; d keeps its alpha.
void Blend4(TwColor* d, __m128i s, __m128i weights) {
    quad::Store(d, quad::Mix<false>(quad::Load(d), s, quad::Twice(weights), _mm_set1_epi32(0x00FFFFFF)));
}

__m128i Weights(__m128i alpha, __m128i factor) {
    return _mm_srli_epi32(_mm_mullo_epi16(_mm_add_epi32(alpha, _mm_set1_epi32(1)), factor), 8);
}

__m128i Four(TwColor colour) {
    int bits;
    std::memcpy(&bits, &colour, 4);
    return _mm_set1_epi32(bits);
}

template<> void Solid<TwColorOp::Alphablend>(TwColor* d, int n, TwColor colour, int coverage) {
    const int a = Weight(colour.alpha, coverage);
    if (n >= 4) {
        // The colour's share is the same everywhere. Alpha takes all of the old one and nothing of the
        // colour.
        const auto halves = [](int low, int high) { return _mm_set1_epi32(int(low | unsigned(high) << 16)); };
        const __m128i keepBlueRed = halves(255 - a, 255 - a), keepGreenAlpha = halves(255 - a, 256);
        const __m128i blueRed = halves(colour.blue * a, colour.red * a), green = halves(colour.green * a, 0);
        const __m128i odd = _mm_set1_epi16(short(0xFF00));
        for (; n >= 4; n -= 4, d += 4) {
            const __m128i old = quad::Load(d);
            const __m128i br = _mm_add_epi16(_mm_mullo_epi16(quad::BlueRed(old), keepBlueRed), blueRed);
            const __m128i ga = _mm_add_epi16(_mm_mullo_epi16(quad::GreenAlpha(old), keepGreenAlpha), green);
            quad::Store(d, _mm_or_si128(_mm_srli_epi16(br, 8), _mm_and_si128(ga, odd)));
        }
    }
    for (int i = 0; i < n; ++i) Blend<TwColorOp::Alphablend>(d[i], colour, a);
}

template<> void Cover<TwColorOp::Alphablend>(TwColor* d, const uint8_t* coverage, int n, TwColor colour) {
    if (n >= 4) {
        const __m128i s = Four(colour), alpha = _mm_set1_epi32(colour.alpha), zero = _mm_setzero_si128();
        for (; n >= 4; n -= 4, d += 4, coverage += 4) {
            int bits;
            std::memcpy(&bits, coverage, 4);
            const __m128i factors =
                _mm_unpacklo_epi16(_mm_unpacklo_epi8(_mm_cvtsi32_si128(bits), zero), zero);
            Blend4(d, s, Weights(alpha, factors));
        }
    }
    for (int i = 0; i < n; ++i) Blend<TwColorOp::Alphablend>(d[i], colour, Weight(colour.alpha, coverage[i]));
}

template<> void Source<TwColorOp::Alphablend>(TwColor* d, const TwColor* s, int n, int globalAlpha) {
    const __m128i factor = _mm_set1_epi32(globalAlpha);
    for (; n >= 4; n -= 4, d += 4, s += 4) {
        const __m128i source = quad::Load(s), alpha = _mm_srli_epi32(source, 24);
        Blend4(d, source, globalAlpha == 255 ? alpha : Weights(alpha, factor));
    }
    for (int i = 0; i < n; ++i) Blend<TwColorOp::Alphablend>(d[i], s[i], Weight(s[i].alpha, globalAlpha));
}

template<> void Solid<TwColorOp::Copy>(TwColor* d, int n, TwColor colour, int coverage) {
    colour.alpha = uint8_t(Weight(colour.alpha, coverage));
    std::fill_n(d, n, colour);
}

template<> void Source<TwColorOp::Copy>(TwColor* d, const TwColor* s, int n, int globalAlpha) {
    if (globalAlpha == 255) {
        std::memmove(d, s, size_t(n) * sizeof *d);
        return;
    }
    for (int i = 0; i < n; ++i) Blend<TwColorOp::Copy>(d[i], s[i], Weight(s[i].alpha, globalAlpha));
}

// A picture onto a surface: weights run to 256, so that clear pixels leave the surface as it is and opaque
// ones replace it. The surface grows opaque by the same weight.
template<bool Weakened> void Over4(TwColor* d, __m128i s, __m128i globalAlpha) {
    __m128i w = _mm_srli_epi32(s, 24);
    if (Weakened) w = Weights(w, globalAlpha);
    w = quad::Twice(_mm_add_epi32(w, _mm_srli_epi32(w, 7)));
    quad::Store(d, quad::Mix<true>(quad::Load(d), _mm_or_si128(s, _mm_set1_epi32(int(0xFF000000))), w));
}

template<bool Weakened> void Over8(TwColor* d, const TwColor* s, __m128i globalAlpha) {
    Over4<Weakened>(d, quad::Load(s), globalAlpha);
    Over4<Weakened>(d + 4, quad::Load(s + 4), globalAlpha);
}

// Most pictures are clear or opaque nearly everywhere. False when these eight pixels are neither, and still
// have to be painted.
template<bool Weakened> bool OverPlain8(TwColor* d, const TwColor* s) {
    const __m128i s0 = quad::Load(s), s1 = quad::Load(s + 4), alpha = _mm_set1_epi32(int(0xFF000000));
    const auto all = [alpha](__m128i pixels, __m128i value) {
        return _mm_movemask_epi8(_mm_cmpeq_epi32(_mm_and_si128(pixels, alpha), value)) == 0xFFFF;
    };
    if (all(_mm_or_si128(s0, s1), _mm_setzero_si128())) return true;
    if (Weakened || !all(_mm_and_si128(s0, s1), alpha)) return false;
    quad::Store(d, s0);
    quad::Store(d + 4, s1);
    return true;
}

template<bool Weakened> void OverRow(TwColor* d, const TwColor* s, int n, int globalAlpha) {
    const __m128i factor = _mm_set1_epi32(globalAlpha);
    // Where soft pixels follow each other, the next ones are not looked at.
    int expected = 0, unseen = 0;
    for (; n >= 8; n -= 8, d += 8, s += 8) {
        if (unseen > 0) {
            --unseen;
        } else if (OverPlain8<Weakened>(d, s)) {
            expected = 0;
            continue;
        } else {
            unseen = std::exchange(expected, 7);
        }
        Over8<Weakened>(d, s, factor);
    }
    if (n == 0) return;
    TwColor target[8], source[8];
    std::copy_n(d, n, target);
    std::copy_n(s, n, source);
    Over8<Weakened>(target, source, factor);
    std::copy_n(target, n, d);
}

void SourceOver(TwColor* d, const TwColor* s, int n, int globalAlpha) {
    (globalAlpha == 255 ? OverRow<false> : OverRow<true>)(d, s, n, globalAlpha);
}

template<TwColorOp Op> constexpr RowOps Loops = {Solid<Op>, Cover<Op>, Source<Op>};

constexpr RowOps nothing = {[](TwColor*, int, TwColor, int) {}, [](TwColor*, const uint8_t*, int, TwColor) {},
                            [](TwColor*, const TwColor*, int, int) {}};

} // namespace

const RowOps& Rows(TwColorOp op, bool surface) {
    using enum TwColorOp;
    static constexpr RowOps loops[] = {
        nothing,
        Loops<Alphablend>,
        Loops<Modulate>,
        Loops<Copy>,
        Loops<Overlay>,
        Loops<Color>,
        Loops<Invert>,
        Loops<Add>,
        Loops<Subtract>,
        Loops<Lighten>,
        Loops<Darken>,
        Loops<Difference>,
        Loops<IncContrast>,
        Loops<DecContrast>,
        Loops<LightenByContrast>,
        Loops<DarkenByContrast>,
        Loops<AddAndOverflow>,
    };
    static constexpr RowOps onSurface = {Solid<Alphablend>, Cover<Alphablend>, SourceOver};
    if (surface && op == Alphablend) return onSurface;
    return loops[op <= AddAndOverflow ? size_t(op) : 0];
}
