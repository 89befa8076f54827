// The transforms in vectors of eight floats.
#include "prims/fft/passes.h"

#include <immintrin.h>

namespace {

struct EightLanes {
    using V = float __attribute__((vector_size(32)));
    static constexpr int width = 8;
    static constexpr int order[] = {0, 1, 4, 5, 2, 3, 6, 7};

    static V load(const float* p) { return _mm256_loadu_ps(p); }
    static void store(float* p, V v) { _mm256_storeu_ps(p, v); }
    static V all(float x) { return _mm256_set1_ps(x); }
    static __m256 swapHalves(__m256 v) { return _mm256_permute2f128_ps(v, v, 1); }

    static void loadPairs(const float* p, V& re, V& im) {
        const __m256 a = _mm256_loadu_ps(p), b = _mm256_loadu_ps(p + 8);
        re = _mm256_shuffle_ps(a, b, _MM_SHUFFLE(2, 0, 2, 0));
        im = _mm256_shuffle_ps(a, b, _MM_SHUFFLE(3, 1, 3, 1));
    }
    static void storePairs(float* p, V re, V im) {
        _mm256_storeu_ps(p, _mm256_unpacklo_ps(re, im));
        _mm256_storeu_ps(p + 8, _mm256_unpackhi_ps(re, im));
    }
    static void loadPairsReversed(const float* p, V& re, V& im) {
        const __m256 a = swapHalves(_mm256_loadu_ps(p - 6)), b = swapHalves(_mm256_loadu_ps(p - 14));
        re = _mm256_shuffle_ps(a, b, _MM_SHUFFLE(0, 2, 0, 2));
        im = _mm256_shuffle_ps(a, b, _MM_SHUFFLE(1, 3, 1, 3));
    }
    static void storePairsReversed(float* p, V re, V im) {
        re = _mm256_permute_ps(re, _MM_SHUFFLE(2, 3, 0, 1));
        im = _mm256_permute_ps(im, _MM_SHUFFLE(2, 3, 0, 1));
        _mm256_storeu_ps(p - 6, swapHalves(_mm256_unpacklo_ps(re, im)));
        _mm256_storeu_ps(p - 14, swapHalves(_mm256_unpackhi_ps(re, im)));
    }
    static void transpose(V (&v)[8]) {
        __m256 a[8], b[8];
        for (int i = 0; i < 8; i += 2) {
            a[i] = _mm256_unpacklo_ps(v[i], v[i + 1]);
            a[i + 1] = _mm256_unpackhi_ps(v[i], v[i + 1]);
        }
        for (int i = 0; i < 8; i += 4) {
            b[i] = _mm256_shuffle_ps(a[i], a[i + 2], _MM_SHUFFLE(1, 0, 1, 0));
            b[i + 1] = _mm256_shuffle_ps(a[i], a[i + 2], _MM_SHUFFLE(3, 2, 3, 2));
            b[i + 2] = _mm256_shuffle_ps(a[i + 1], a[i + 3], _MM_SHUFFLE(1, 0, 1, 0));
            b[i + 3] = _mm256_shuffle_ps(a[i + 1], a[i + 3], _MM_SHUFFLE(3, 2, 3, 2));
        }
        for (int i = 0; i < 4; ++i) {
            v[i] = _mm256_permute2f128_ps(b[i], b[i + 4], 0x20);
            v[i + 4] = _mm256_permute2f128_ps(b[i], b[i + 4], 0x31);
        }
    }
};

} // namespace

extern constexpr FftBody fftBodyAvx = bodyOf<EightLanes>;
