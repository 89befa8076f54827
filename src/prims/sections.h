// Recursive filters for the element types of elements.h, under the same conditions.
//
// `V` is the type that they compute in, a real or complex float or double, which their taps and delays have.
// Whole results are multiplied by 2 to the power of -scale, rounded and saturated; delays are not. Taps are
// divided by a0.
#pragma once

#include "prims/elements.h"
#include "prims/iir.h"

/// What a filter stores. Whole numbers have no NaN: double precision makes it the highest one, single
/// precision the lowest.
template<class T, class V> void StoreFiltered(T& dst, V value, int scale) {
    if constexpr (std::is_floating_point_v<T>)
        dst = T(value);
    else if (value != value)
        dst = std::is_same_v<V, double> ? std::numeric_limits<T>::max() : std::numeric_limits<T>::min();
    else
        dst = ScaleElement<T>(value, scale);
}
template<class T, class V>
void StoreFiltered(ComplexElement<T>& dst, const ComplexElement<V>& value, int scale) {
    StoreFiltered(dst.re, value.re, scale);
    StoreFiltered(dst.im, value.im, scale);
}

/// One section of any order N: taps b0 ... bN, a1 ... aN, and N + 1 delays of which the last stays 0.
/// `unscaled` may receive the results as they were before the conversion.
template<class V, class From, class T> void FilterElements(const V* taps, int order, V* delays,
                                                           const From* src, T* dst, int len, int scale = 0,
                                                           V* unscaled = nullptr) {
    for (int i = 0; i < len; ++i) {
        const V x = V(src[i]), y = taps[0] * x + delays[0];
        for (std::ptrdiff_t k = 1; k <= order; ++k)
            delays[k - 1] = (taps[k] * x - taps[order + k] * y) + delays[k];
        StoreFiltered(dst[i], y, scale);
        if (unscaled) unscaled[i] = y;
    }
}

/// A chain of second-order sections, unscaled in between.
template<class V, class From, class T>
void FilterElements(Biquad<V>* sections, int count, const From* src, T* dst, int len, int scale = 0) {
    for (int i = 0; i < len; ++i) {
        V x = V(src[i]);
        for (int s = 0; s < count; ++s) x = biquad(sections[s], x);
        StoreFiltered(dst[i], x, scale);
    }
}

/// The two halves of a filter of order N for whole blocks. Each array but `sums` starts with N elements from
/// the block before, so `len` results need len + N elements. The first half takes b0 ... bN, the second a1
/// ... aN.
template<class V, class From>
void FilterNumerator(const V* taps, int order, const From* src, V* sums, int len) {
    for (std::ptrdiff_t i = 0; i < len; ++i) {
        V sum = taps[order] * V(src[i]);
        for (int k = order - 1; k >= 0; --k) sum = sum + taps[k] * V(src[i + order - k]);
        sums[i] = sum;
    }
}
template<class V, class T>
void FilterRecursion(const V* taps, int order, const V* sums, V* history, T* dst, int len, int scale = 0) {
    for (std::ptrdiff_t i = 0; i < len; ++i) {
        V y = sums[i];
        for (int k = order; k >= 1; --k) y = y - taps[k - 1] * history[i + order - k];
        history[i + order] = y;
        StoreFiltered(dst[i + order], y, scale);
    }
}
