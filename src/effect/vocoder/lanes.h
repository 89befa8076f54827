#pragma once

#include <immintrin.h>

// The vectors of the instruction set that a file is compiled for: `Doubles` for neighbouring bands, and
// `Floats` for the bands of `Parts` of them, where single precision will do. All of it is local to the file,
// like everything that is compiled more than once.
namespace {

#if defined(__AVX512F__)
using Doubles = __m512d;
using Floats = __m256;
constexpr int Parts = 1;
inline Floats Join(const Doubles* parts) { return __builtin_convertvector(parts[0], Floats); }
inline void Split(Floats joined, Doubles* parts) { parts[0] = _mm512_maskz_cvtps_pd(0xFF, joined); }
// The second one where the first is not a number, as the instructions have it.
inline Doubles Max(Doubles a, Doubles b) { return a > b ? a : b; }
inline Doubles Min(Doubles a, Doubles b) { return a < b ? a : b; }
inline double Sum(Doubles v) {
    const auto half = __builtin_shufflevector(v, v, 0, 1, 2, 3) + __builtin_shufflevector(v, v, 4, 5, 6, 7);
    return (half[0] + half[1]) + (half[2] + half[3]);
}
#elif defined(__AVX__)
using Doubles = __m256d;
using Floats = __m256;
constexpr int Parts = 2;
inline Floats Join(const Doubles* parts) {
    return _mm256_set_m128(_mm256_cvtpd_ps(parts[1]), _mm256_cvtpd_ps(parts[0]));
}
inline void Split(Floats joined, Doubles* parts) {
    parts[0] = _mm256_cvtps_pd(_mm256_castps256_ps128(joined));
    parts[1] = _mm256_cvtps_pd(_mm256_extractf128_ps(joined, 1));
}
inline Doubles Max(Doubles a, Doubles b) { return _mm256_max_pd(a, b); }
inline Doubles Min(Doubles a, Doubles b) { return _mm256_min_pd(a, b); }
inline double Sum(Doubles v) { return (v[0] + v[1]) + (v[2] + v[3]); }
#else
using Doubles = __m128d;
using Floats = __m128;
constexpr int Parts = 2;
inline Floats Join(const Doubles* parts) {
    return _mm_movelh_ps(_mm_cvtpd_ps(parts[0]), _mm_cvtpd_ps(parts[1]));
}
inline void Split(Floats joined, Doubles* parts) {
    parts[0] = _mm_cvtps_pd(joined);
    parts[1] = _mm_cvtps_pd(_mm_movehl_ps(joined, joined));
}
inline Doubles Max(Doubles a, Doubles b) { return _mm_max_pd(a, b); }
inline Doubles Min(Doubles a, Doubles b) { return _mm_min_pd(a, b); }
inline double Sum(Doubles v) { return v[0] + v[1]; }
#endif

#if defined(__AVX__)
inline Floats Sqrt(Floats v) { return _mm256_sqrt_ps(v); }
#else
inline Floats Sqrt(Floats v) { return _mm_sqrt_ps(v); }
#endif

constexpr int Lanes = sizeof(Doubles) / sizeof(double);

inline Doubles& At(double* from) { return *reinterpret_cast<Doubles*>(from); }
inline const Doubles& Load(const double* from) { return *reinterpret_cast<const Doubles*>(from); }

} // namespace
