#include "prims/elements.h"

#include <gtest/gtest.h>

#include <cfenv>
#include <cstdint>
#include <vector>

namespace {

template<class T> struct Elements : testing::Test {
    static constexpr T Lowest = std::numeric_limits<T>::lowest(), Highest = std::numeric_limits<T>::max();
};
using AllTypes = testing::Types<double, int8_t, uint8_t, int16_t, uint16_t, int32_t>;
TYPED_TEST_SUITE(Elements, AllTypes);

TYPED_TEST(Elements, ExtremesAreFoundAnywhere) {
    for (int len = 1; len <= 40; ++len)
        for (const int at : {0, len / 2, len - 1}) {
            std::vector<TypeParam> x(len, 5);
            x[at] = this->Highest;
            EXPECT_EQ(FindGreatestElement(x.data(), len), at);
            x[at] = this->Lowest;
            EXPECT_EQ(FindLeastElement(x.data(), len), at);
            TypeParam least = 1, greatest = 1;
            FindElementRange(x.data(), len, &least, &greatest);
            EXPECT_EQ(least, this->Lowest);
            EXPECT_EQ(greatest, len > 1 ? TypeParam(5) : this->Lowest);
        }
}

TYPED_TEST(Elements, MagnitudesSaturate) {
    if constexpr (std::is_signed_v<TypeParam>) {
        TypeParam x[] = {this->Lowest, 0, 7, this->Highest, TypeParam(this->Lowest + 1), -7};
        AbsElements(x, x, 6);
        EXPECT_EQ(std::vector<TypeParam>(x, x + 6),
                  (std::vector<TypeParam>{this->Highest, 0, 7, this->Highest, this->Highest, 7}));
    }
}

// Whole arithmetic that is wide enough for all values.
template<class T> T Scaled(int64_t value, int scale) {
    const int64_t low = std::numeric_limits<T>::min(), high = std::numeric_limits<T>::max();
    if (scale <= 0) // 20 bits are enough to leave the range
        return T(std::clamp(value * (int64_t{1} << std::min(-int64_t{scale}, int64_t{20})), low, high));
    if (scale > 40) return 0;
    const int64_t one = int64_t{1} << scale, down = value >> scale, rest = value - down * one;
    return T(std::clamp(down + (2 * rest > one || (2 * rest == one && down % 2 != 0)), low, high));
}

template<class T> void ExpectSquares() {
    std::vector<T> x, y;
    for (int i = std::numeric_limits<T>::min(); i <= std::numeric_limits<T>::max();
         i += sizeof(T) == 1 ? 1 : 251)
        x.push_back(T(i));
    x.push_back(std::numeric_limits<T>::min());
    x.push_back(std::numeric_limits<T>::max());
    const int len = int(x.size());
    y.resize(x.size());
    std::vector<ComplexElement<T>> pairs, squares;
    for (int i = 0; i + 1 < len; i += 2) pairs.push_back({x[i], x[i + 1]});
    squares.resize(pairs.size());
    for (const int scale : {INT32_MIN, -21, -8, -7, -1, 0, 1, 2, 3, 8, 15, 16, 17, 31, 32, 33, INT32_MAX}) {
        SquareElements(x.data(), y.data(), len, scale);
        for (int i = 0; i < len; ++i)
            ASSERT_EQ(y[i], Scaled<T>(int64_t{x[i]} * x[i], scale)) << x[i] << ", " << scale;
        SquareElements(pairs.data(), squares.data(), int(pairs.size()), scale);
        for (size_t i = 0; i < pairs.size(); ++i) {
            const int64_t re = pairs[i].re, im = pairs[i].im;
            ASSERT_EQ(squares[i].re, Scaled<T>(re * re - im * im, scale))
                << re << ", " << im << ", " << scale;
            ASSERT_EQ(squares[i].im, Scaled<T>(2 * re * im, scale)) << re << ", " << im << ", " << scale;
        }
    }
}

TEST(ElementSquares, AreExactBeforeTheyAreScaled) {
    ExpectSquares<int16_t>();
    ExpectSquares<uint8_t>();
    ExpectSquares<uint16_t>();
}

TEST(ElementSquares, OfComplexNumbers) {
    ComplexElement<double> x[] = {{3, -2}, {0.5, 0.5}};
    SquareElements(x, x, 2);
    EXPECT_EQ(x[0], (ComplexElement<double>{5, -12}));
    EXPECT_EQ(x[1], (ComplexElement<double>{0, 0.5}));
}

TEST(ElementConversion, RoundsAndSaturatesWhateverTheProcessorDoes) {
    constexpr float nan = std::numeric_limits<float>::quiet_NaN(),
                    infinity = std::numeric_limits<float>::infinity();
    const float x[] = {0.5f, 1.5f, 2.5f, -0.5f, -1.5f, 2.75f, -2.75f, 300, -300, 1e20f, -infinity, nan};
    const auto convert = [&]<class T>(T, bool nearest, int scale) {
        std::vector<T> y(std::size(x));
        ConvertElements(x, y.data(), int(std::size(x)), nearest, scale);
        return std::vector<int64_t>(y.begin(), y.end());
    };
    using Result = std::vector<int64_t>;
    for (const int mode : {FE_TONEAREST, FE_UPWARD, FE_TOWARDZERO}) {
        std::fesetround(mode);
        const Result nearest = convert(int8_t(), true, 0), cut = convert(int8_t(), false, 0);
        const Result positive = convert(uint16_t(), true, -1), wide = convert(int32_t(), false, 1);
        std::fesetround(FE_TONEAREST);
        EXPECT_EQ(nearest, (Result{0, 2, 2, 0, -2, 3, -3, 127, -128, 127, -128, 0}));
        EXPECT_EQ(cut, (Result{0, 1, 2, 0, -1, 2, -2, 127, -128, 127, -128, 0}));
        EXPECT_EQ(positive, (Result{1, 3, 5, 0, 0, 6, 0, 600, 0, 65535, 0, 0}));
        EXPECT_EQ(wide, (Result{0, 0, 1, 0, 0, 1, -1, 150, -150, INT32_MAX, INT32_MIN, 0}));
    }
}

} // namespace
