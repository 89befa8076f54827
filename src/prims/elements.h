// Squares, absolute values, extremes and conversions for the element types that vector.h has no entries for,
// as templates for plain arrays of at least one element. Nothing is checked, and a destination may be the
// source. Results are the same on every processor.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <type_traits>

/// `value` times 2 to the power of -scale, as the nearest whole number that fits; of two equally near ones
/// the even one. The rounding mode of the processor does not count. A NaN gives 0.
template<class T> T ScaleElement(double value, int scale) {
    static_assert(std::is_integral_v<T> && sizeof(T) <= 4);
    if (value != value) return 0;
    constexpr double least = std::numeric_limits<T>::min(), greatest = std::numeric_limits<T>::max();
    const double scaled = std::clamp(std::ldexp(value, -std::clamp(scale, -4096, 4096)), least, greatest);
    const double below = std::floor(scaled), rest = scaled - below;
    const int64_t whole = int64_t(below);
    return T(whole + (rest > 0.5 || (rest == 0.5 && whole % 2 != 0)));
}

/// Fractions to whole numbers. `nearest` rounds as above, otherwise everything is cut towards zero.
template<class From, class T>
void ConvertElements(const From* src, T* dst, int len, bool nearest, int scale) {
    static_assert(std::is_floating_point_v<From>);
    for (int i = 0; i < len; ++i) {
        const double value =
            nearest ? src[i] : std::trunc(std::ldexp(double(src[i]), -std::clamp(scale, -4096, 4096)));
        dst[i] = ScaleElement<T>(value, nearest ? scale : 0);
    }
}

/// Whole numbers are squared exactly and then multiplied by 2 to the power of -scale.
template<class T> void SquareElements(const T* src, T* dst, int len, int scale) {
    static_assert(sizeof(T) <= 2);
    for (int i = 0; i < len; ++i) dst[i] = ScaleElement<T>(double(src[i]) * src[i], scale);
}

/// Pairs of a real and an imaginary part, of which `len` tells the number.
template<class T> void SquareComplexElements(const T* src, T* dst, int len) {
    static_assert(std::is_floating_point_v<T>);
    for (const T* const end = src + 2 * std::ptrdiff_t(len); src != end; src += 2, dst += 2) {
        const T re = src[0], im = src[1];
        dst[0] = re * re - im * im;
        dst[1] = re * im + re * im;
    }
}
template<class T> void SquareComplexElements(const T* src, T* dst, int len, int scale) {
    static_assert(sizeof(T) <= 2);
    for (const T* const end = src + 2 * std::ptrdiff_t(len); src != end; src += 2, dst += 2) {
        const double re = src[0], im = src[1];
        dst[0] = ScaleElement<T>(re * re - im * im, scale);
        dst[1] = ScaleElement<T>(2 * re * im, scale);
    }
}

/// The lowest whole number, whose magnitude does not fit, becomes the highest one.
template<class T> void AbsElements(const T* src, T* dst, int len) {
    static_assert(std::is_signed_v<T>);
    for (int i = 0; i < len; ++i) {
        if constexpr (std::is_floating_point_v<T>)
            dst[i] = std::fabs(src[i]);
        else
            dst[i] = src[i] == std::numeric_limits<T>::min() ? std::numeric_limits<T>::max()
                                                             : T(src[i] < 0 ? -src[i] : src[i]);
    }
}

/// The places of the first greatest and the first least element. A NaN is passed over unless it comes first.
template<class T> int FindGreatestElement(const T* src, int len) {
    int found = 0;
    for (int i = 1; i < len; ++i)
        if (src[i] > src[found]) found = i;
    return found;
}
template<class T> int FindLeastElement(const T* src, int len) {
    int found = 0;
    for (int i = 1; i < len; ++i)
        if (src[i] < src[found]) found = i;
    return found;
}
template<class T> void FindElementRange(const T* src, int len, T* least, T* greatest) {
    *least = src[FindLeastElement(src, len)];
    *greatest = src[FindGreatestElement(src, len)];
}
