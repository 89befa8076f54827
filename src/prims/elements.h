// Arithmetic, extremes and conversions for the element types that vector.h has no entries for, as templates
// for plain arrays. Nothing is checked, and a destination may be the source. Results are the same on every
// processor. limits.h and sections.h add clamps and filters.
#pragma once

#include <algorithm>
#include <bit>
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

/// A real and an imaginary part, as they lie in arrays.
template<class T> struct ComplexElement {
    T re = 0, im = 0;

    template<class U> explicit operator ComplexElement<U>() const { return {U(re), U(im)}; }
    friend bool operator==(ComplexElement, ComplexElement) = default;
    friend ComplexElement operator+(ComplexElement a, ComplexElement b) { return {a.re + b.re, a.im + b.im}; }
    friend ComplexElement operator-(ComplexElement a, ComplexElement b) { return {a.re - b.re, a.im - b.im}; }
    friend ComplexElement operator*(T a, ComplexElement b) { return {a * b.re, a * b.im}; }
    friend ComplexElement operator*(ComplexElement a, ComplexElement b) {
        return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
    }
};

/// A fraction of 16 bits: a sign, 5 bits of exponent, 10 of the fraction.
enum class HalfElement : uint16_t {};

inline float FloatFromHalf(HalfElement half) {
    const uint32_t bits = uint32_t(half), fraction = bits & 0x3ff, exponent = bits >> 10 & 31;
    const uint32_t sign = (bits & 0x8000) << 16;
    if (exponent == 0) return std::copysign(float(fraction) * 0x1p-24f, std::bit_cast<float>(sign));
    const uint32_t high = exponent < 31 ? (exponent + 112) << 23 : fraction ? 0x7fc00000 : 0x7f800000;
    return std::bit_cast<float>(sign | high | fraction << 13);
}

/// To the nearest half, of two equally near ones the even one, or cut towards zero. Only what was infinite
/// before is infinite after a cut.
inline HalfElement HalfFromFloat(float value, bool nearest) {
    const uint32_t bits = std::bit_cast<uint32_t>(value), sign = bits >> 16 & 0x8000;
    if (value != value) return HalfElement(sign | (nearest ? 0x7fff : 0x7e00 | (bits >> 13 & 0x3ff)));
    const double size = std::fabs(double(value));
    if (size >= 65536) return HalfElement(sign | (nearest || std::isinf(size) ? 0x7c00 : 0x7bff));
    const int exponent = size < 0x1p-14 ? -14 : std::ilogb(size);
    const double steps = std::ldexp(size, 10 - exponent);
    return HalfElement(sign | ((uint32_t(exponent + 14) << 10) +
                               ScaleElement<uint16_t>(nearest ? steps : std::floor(steps), 0)));
}

/// Numbers of any kind to another. Where the result is a whole number or a half, `nearest` rounds as above,
/// otherwise everything is cut towards zero. `scale` counts for whole results.
template<class From, class T>
void ConvertElements(const From* src, T* dst, int len, bool nearest = true, int scale = 0) {
    for (int i = 0; i < len; ++i) {
        double value;
        if constexpr (std::is_same_v<From, HalfElement>)
            value = FloatFromHalf(src[i]);
        else
            value = src[i];
        if constexpr (std::is_same_v<T, HalfElement>)
            dst[i] = HalfFromFloat(float(value), nearest);
        else if constexpr (std::is_floating_point_v<T>)
            dst[i] = T(value);
        else if (nearest)
            dst[i] = ScaleElement<T>(value, scale);
        else
            dst[i] = ScaleElement<T>(std::trunc(std::ldexp(value, -std::clamp(scale, -4096, 4096))), 0);
    }
}

/// Whole numbers are squared exactly and then multiplied by 2 to the power of -scale.
template<class T> void SquareElements(const T* src, T* dst, int len, int scale) {
    static_assert(sizeof(T) <= 2);
    for (int i = 0; i < len; ++i) dst[i] = ScaleElement<T>(double(src[i]) * src[i], scale);
}

template<class T>
void SquareElements(const ComplexElement<T>* src, ComplexElement<T>* dst, int len, int scale = 0) {
    if constexpr (std::is_floating_point_v<T>) {
        for (int i = 0; i < len; ++i) dst[i] = src[i] * src[i];
    } else {
        static_assert(sizeof(T) <= 2);
        for (int i = 0; i < len; ++i) {
            const ComplexElement<double> x(src[i]), square = x * x;
            dst[i] = {ScaleElement<T>(square.re, scale), ScaleElement<T>(square.im, scale)};
        }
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

/// Last element first.
template<class T> void FlipElements(const T* src, T* dst, int len) {
    if (src == dst)
        std::reverse(dst, dst + len);
    else
        std::reverse_copy(src, src + len, dst);
}

/// The magnitude of a complex number. Parts of type double do not overflow on the way.
template<class T> double ElementMagnitude(T re, T im) {
    if constexpr (std::is_same_v<T, double>) return std::hypot(re, im);
    return std::sqrt(double(re) * re + double(im) * im);
}

/// The parts lie `step` elements apart: 1 for two arrays, 2 for pairs. Whole results are scaled.
template<class T, class Result>
void MagnitudeElements(const T* re, const T* im, int step, Result* dst, int len, int scale = 0) {
    for (std::ptrdiff_t i = 0; i < len; ++i) {
        const double magnitude = ElementMagnitude(re[i * step], im[i * step]);
        if constexpr (std::is_floating_point_v<Result>)
            dst[i] = Result(magnitude);
        else
            dst[i] = ScaleElement<Result>(magnitude, scale);
    }
}

template<class To, class T> To WidenElement(T x) { return To(x); }
template<class To, class T> ComplexElement<To> WidenElement(ComplexElement<T> x) {
    return ComplexElement<To>(x);
}

/// The sum of all products of real or complex elements, formed in numbers of type `Sum`: int64_t is exact for
/// 16 bits. ScaleElement makes a whole number of a fraction.
template<class Sum, class A, class B> auto DotElements(const A* a, const B* b, int len) {
    decltype(WidenElement<Sum>(*a) * WidenElement<Sum>(*b)) sum{};
    for (int i = 0; i < len; ++i) sum = sum + WidenElement<Sum>(a[i]) * WidenElement<Sum>(b[i]);
    return sum;
}
