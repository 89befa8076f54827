#pragma once

#include "gui/raster/color.h"

#include <emmintrin.h>

/// Four pixels in one register. For arithmetic, blue and red of a pixel share one register and green and
/// alpha another, 16 bits each, so that a pixel's weight, repeated in both halves of its 32 bits, fits all
/// four channels.
namespace quad {

inline __m128i Load(const TwColor* p) { return _mm_loadu_si128(reinterpret_cast<const __m128i*>(p)); }
inline void Store(TwColor* p, __m128i v) { _mm_storeu_si128(reinterpret_cast<__m128i*>(p), v); }

inline __m128i BlueRed(__m128i v) { return _mm_and_si128(v, _mm_set1_epi32(0x00FF00FF)); }
inline __m128i GreenAlpha(__m128i v) { return _mm_srli_epi16(v, 8); }

/// One 32-bit number into both halves.
inline __m128i Twice(__m128i v) { return _mm_or_si128(v, _mm_slli_epi32(v, 16)); }

/// From u towards v by the weight w, all four channels:
///   plain  (u * (255 - w) + v * w) >> 8         = u + (((v - u) * w - u) >> 8)
///   exact  (u * (256 - w) + v * w + 128) >> 8   = u + (((v - u) * w + 128) >> 8)
/// computed in the second form: 16 bits may wrap on the way, and the last sum is taken byte by byte.
/// `channels` selects the bytes that move.
template<bool Exact> __m128i Mix(__m128i u, __m128i v, __m128i w, __m128i channels = _mm_set1_epi32(-1)) {
    const __m128i uBlueRed = BlueRed(u), uGreenAlpha = GreenAlpha(u);
    __m128i blueRed = _mm_mullo_epi16(_mm_sub_epi16(BlueRed(v), uBlueRed), w);
    __m128i greenAlpha = _mm_mullo_epi16(_mm_sub_epi16(GreenAlpha(v), uGreenAlpha), w);
    if (Exact) {
        blueRed = _mm_add_epi16(blueRed, _mm_set1_epi16(128));
        greenAlpha = _mm_add_epi16(greenAlpha, _mm_set1_epi16(128));
    } else {
        blueRed = _mm_sub_epi16(blueRed, uBlueRed);
        greenAlpha = _mm_sub_epi16(greenAlpha, uGreenAlpha);
    }
    const __m128i odd = _mm_and_si128(_mm_set1_epi16(short(0xFF00)), channels);
    return _mm_add_epi8(u, _mm_or_si128(_mm_srli_epi16(blueRed, 8), _mm_and_si128(greenAlpha, odd)));
}

} // namespace quad
