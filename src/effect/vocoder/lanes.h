#pragma once

#include <immintrin.h>

// The vectors of the instruction set that a file is compiled for: `Floats` for as many bands as one step
// takes, and `Parts` times `Doubles` for the same bands. All of it is local to the file, like everything that
// is compiled more than once.
namespace {

#if defined(__AVX512F__)
using Doubles = __m512d;
using Floats = __m256;
constexpr int Parts = 1;
inline Floats Join(const Doubles* parts) { return __builtin_convertvector(parts[0], Floats); }
inline void Split(Floats joined, Doubles* parts) { parts[0] = _mm512_maskz_cvtps_pd(0xFF, joined); }
inline Doubles Max(Doubles a, Doubles b) { return a > b ? a : b; }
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
#endif

inline float Sum(__m128 v) {
    v += _mm_movehl_ps(v, v);
    return v[0] + v[1];
}
#if defined(__AVX__)
inline float Sum(__m256 v) { return Sum(_mm256_castps256_ps128(v) + _mm256_extractf128_ps(v, 1)); }
inline Floats Sqrt(Floats v) { return _mm256_sqrt_ps(v); }
// These two give b where a is not a number.
inline Floats Max(Floats a, Floats b) { return _mm256_max_ps(a, b); }
inline Floats Min(Floats a, Floats b) { return _mm256_min_ps(a, b); }
#else
inline Floats Sqrt(Floats v) { return _mm_sqrt_ps(v); }
inline Floats Max(Floats a, Floats b) { return _mm_max_ps(a, b); }
inline Floats Min(Floats a, Floats b) { return _mm_min_ps(a, b); }
#endif

constexpr int FloatLanes = sizeof(Floats) / sizeof(float), DoubleLanes = sizeof(Doubles) / sizeof(double);

inline const Floats& Load(const float* from) { return *reinterpret_cast<const Floats*>(from); }
inline const Doubles& Load(const double* from) { return *reinterpret_cast<const Doubles*>(from); }
inline Doubles& At(double* from) { return *reinterpret_cast<Doubles*>(from); }

} // namespace
