#include "prims/sse.h"

#include "prims/tests/values.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

// Rounds a product or sum that was formed in double precision.
float r(double x) { return float(x); }

constexpr float f = 0.3f, g = -1.7f, lo = -0.5f, hi = 2;

// `c` is what the destination holds before.
struct Kernel {
    const char* name;
    void (*run)(const float* a, const float* b, float* c, uint32_t len);
    float (*expected)(double a, double b, double c);
};
const Kernel kernels[] = {
    {"Clamp", [](auto, auto, auto c, auto n) { FloatClampInPlace(c, n, lo, hi); },
     [](double, double, double c) { return r(std::clamp<double>(c, lo, hi)); }},
    {"ScaleInPlace", [](auto, auto, auto c, auto n) { FloatScaleInPlace(c, n, f); },
     [](double, double, double c) { return r(c * f); }},
    {"Scale", [](auto a, auto, auto c, auto n) { FloatScale(c, a, n, f); },
     [](double a, double, double) { return r(a * f); }},
    {"AddScaled", [](auto a, auto, auto c, auto n) { FloatAddScaled(c, a, n, f); },
     [](double a, double, double c) { return r(r(a * f) + c); }},
    {"Multiply", [](auto a, auto b, auto c, auto n) { FloatMultiply(c, a, b, n); },
     [](double a, double b, double) { return r(a * b); }},
    {"MultiplyScaled", [](auto a, auto b, auto c, auto n) { FloatMultiplyScaled(c, a, b, n, f); },
     [](double a, double b, double) { return r(double(r(a * b)) * f); }},
    {"AddProductScaled", [](auto a, auto b, auto c, auto n) { FloatAddProductScaled(c, a, b, n, f); },
     [](double a, double b, double c) { return r(r(double(r(a * b)) * f) + c); }},
    {"Mix", [](auto a, auto b, auto c, auto n) { FloatMix(c, a, f, b, g, n); },
     [](double a, double b, double) { return r(double(r(a * f)) + r(b * g)); }},
    {"AddConst", [](auto, auto, auto c, auto n) { FloatAddConstInPlace(c, n, g); },
     [](double, double, double c) { return r(c + g); }},
    {"Add", [](auto a, auto, auto c, auto n) { FloatAddInPlace(c, a, n); },
     [](double a, double, double c) { return r(c + a); }},
    {"Sub", [](auto a, auto, auto c, auto n) { FloatSubInPlace(c, a, n); },
     [](double a, double, double c) { return r(c - a); }},
    {"AddProduct", [](auto a, auto b, auto c, auto n) { FloatAddProduct(c, a, b, n); },
     [](double a, double b, double c) { return r(r(a * b) + c); }},
    {"DecayMax", [](auto a, auto, auto c, auto n) { FloatDecayMax(c, a, n, f, g); },
     [](double a, double, double c) { return std::max(r(r(c * f) + double(g)), r(a)); }},
};

TEST(FloatKernels, AreExactAtEveryLengthAndAddress) {
    constexpr int longest = 40, offsets = 8;
    const std::vector<float> a = someValues(longest + offsets, 1), b = someValues(longest + offsets, 2);
    for (const Kernel& kernel : kernels) {
        SCOPED_TRACE(kernel.name);
        for (int len = 0; len <= longest; ++len) {
            const int at = len % offsets, aAt = len * 3 % offsets, bAt = len * 5 % offsets;
            std::vector<float> c = someValues(longest + 2 * offsets, 3), expected = c;
            for (int i = 0; i < len; ++i)
                expected[at + i] = kernel.expected(a[aAt + i], b[bAt + i], c[at + i]);
            kernel.run(a.data() + aAt, b.data() + bAt, c.data() + at, uint32_t(len));
            ASSERT_EQ(c, expected) << "length " << len;
        }
    }
}

TEST(FloatKernels, GiveTheSameToTwoDestinations) {
    for (const int len : {1, 4, 37}) {
        const std::vector<float> a = someValues(len, 1), b = someValues(len, 2);
        const auto n = uint32_t(len);
        const auto expectBoth = [&](auto both, auto one) {
            std::vector<float> first = someValues(len, 3), second = someValues(len, 4), first1 = first,
                               second1 = second;
            both(first.data(), second.data());
            one(first1.data());
            one(second1.data());
            EXPECT_EQ(first, first1);
            EXPECT_EQ(second, second1);
        };
        expectBoth([&](float* x, float* y) { FloatScaleDual(x, y, a.data(), n, f); },
                   [&](float* x) { FloatScale(x, a.data(), n, f); });
        expectBoth([&](float* x, float* y) { FloatAddScaledDual(x, y, a.data(), n, f); },
                   [&](float* x) { FloatAddScaled(x, a.data(), n, f); });
        expectBoth([&](float* x, float* y) { FloatMultiplyScaledDual(x, y, a.data(), b.data(), n, f); },
                   [&](float* x) { FloatMultiplyScaled(x, a.data(), b.data(), n, f); });
        expectBoth([&](float* x, float* y) { FloatAddProductScaledDual(x, y, a.data(), b.data(), n, f); },
                   [&](float* x) { FloatAddProductScaled(x, a.data(), b.data(), n, f); });
    }
}

TEST(FloatKernels, MultiplyComplexNumbersInPlace) {
    const float a[] = {1, 2, -3, 0.5f, 0, -1}, b[] = {3, -1, 2, 2, 4, 0.5f};
    float product[] = {1, 2, -3, 0.5f, 0, -1}, sum[] = {1, 1, 1, 1, 1, 1}, size[3];
    FloatComplexMultiply(product, product, b, 3);
    EXPECT_EQ(std::vector<float>(product, product + 6), (std::vector<float>{5, 5, -7, -5, 0.5f, -4}));
    FloatComplexMultiplyAdd(sum, a, b, 3);
    EXPECT_EQ(std::vector<float>(sum, sum + 6), (std::vector<float>{6, 6, -6, -4, 1.5f, -3}));
    FloatComplexMagnitude(size, b, 3);
    EXPECT_EQ(size[1], std::sqrt(8.0f));
    EXPECT_EQ(size[2], std::sqrt(16.25f));
}

TEST(FloatKernels, ConvertWholeNumbers) {
    const int16_t shorts[] = {-32768, 3};
    const int32_t longs[] = {INT32_MIN, 3};
    float floats[2];
    FloatFromInt16Scaled(floats, shorts, 2, 0.5f);
    EXPECT_EQ(floats[0], -16384);
    EXPECT_EQ(floats[1], 1.5f);
    FloatFromInt32Scaled(floats, longs, 2, 0.5f);
    EXPECT_EQ(floats[0], -0x1p30f);

    const float x[] = {1.25f, 1.75f, -1.25f, 40000, 2e9f};
    int16_t narrow[5];
    int32_t wide[5];
    FloatToInt32Scaled(wide, x, 5, 2);
    EXPECT_EQ(std::vector<int32_t>(wide, wide + 5), (std::vector<int32_t>{2, 4, -2, 80000, INT32_MIN}));
    FloatToInt16Scaled(narrow, x, 5, 2);
    EXPECT_EQ(std::vector<int16_t>(narrow, narrow + 5), (std::vector<int16_t>{2, 4, -2, 80000 - 65536, 0}));
    FloatToInt16ClampScaled(narrow, x, 5, 2, -1, 1000);
    EXPECT_EQ(std::vector<int16_t>(narrow, narrow + 5), (std::vector<int16_t>{2, 4, -2, 2000, 2000}));
    FloatToInt32ClampScaled(wide, x, 5, 2, -1, 1000);
    EXPECT_EQ(wide[4], 2000);
}

TEST(FloatKernels, InterpolateTables) {
    // A parabola is what a cubic through four points follows exactly.
    float table[12];
    int16_t whole[12];
    for (int i = 0; i < 12; ++i) {
        table[i] = float(i * i);
        whole[i] = int16_t(100 * i);
    }
    const double position = 1.25, step = 0.75;
    float y[12], cubic[12], linear[12];
    FloatCubicInterpolate(&position, &step, 12, table, y, 9);
    Int16CubicInterpolate(&position, &step, 12, whole, cubic, 9);
    Int16LinearInterpolate(&position, &step, 12, whole, linear, 9);
    for (int i = 0; i < 12; ++i) {
        const double x = position + i * step;
        EXPECT_NEAR(y[i], x * x, 1e-5);
        EXPECT_NEAR(cubic[i], 100 * x / 32768, 1e-7);
        EXPECT_NEAR(linear[i], 100 * x / 32768, 1e-7);
    }
}

TEST(FloatKernels, FilterWithOneSection) {
    const double coef[] = {0.5, -0.5, -0.75, 0.1, 1.4};
    const std::vector<float> floatCoef(coef, coef + 5), x = someValues(300, 1);
    const std::vector<double> wide(x.begin(), x.end());
    std::vector<float> single(300), mixed(300);
    std::vector<double> y(300), expected(300);
    float floatState[4] = {};
    double mixedState[4] = {}, state[4] = {};
    for (int i = 0; i < 300; ++i) {
        const auto past = [i](const std::vector<double>& v, int k) { return i < k ? 0 : v[i - k]; };
        expected[i] = coef[0] * x[i] + coef[3] * past(wide, 1) + coef[1] * past(wide, 2) +
                      coef[4] * past(expected, 1) + coef[2] * past(expected, 2);
    }
    for (const auto& [at, count] : {std::pair(0, 100), {100, 0}, {100, -1}, {100, 200}}) {
        FloatBiquad(floatCoef.data(), floatState, &x[at], &single[at], count);
        FloatBiquadDoubleCoef(coef, mixedState, &x[at], &mixed[at], count);
        DoubleBiquad(coef, state, &wide[at], &y[at], count);
    }
    for (int i = 0; i < 300; ++i) {
        ASSERT_NEAR(y[i], expected[i], 1e-11);
        ASSERT_EQ(mixed[i], float(y[i]));
        ASSERT_NEAR(single[i], expected[i], 1e-3);
    }
}

TEST(FloatKernels, MultiplyIntoASource) {
    const std::vector<float> a = someValues(37, 1);
    std::vector<float> apart(37), b = someValues(37, 2);
    FloatMultiply(apart.data(), a.data(), b.data(), 37);
    FloatMultiply(b.data(), a.data(), b.data(), 37);
    EXPECT_EQ(b, apart);
}

TEST(FloatKernels, MixTwoChannelsInPlace) {
    constexpr float m[4] = {0.5f, -0.25f, 2, 1};
    for (const int len : {1, 4, 37}) {
        std::vector<float> a = someValues(len, 1), b = someValues(len, 2), sumA(len, 1), sumB(len, 2);
        std::vector<float> mixedA, mixedB, addedA, addedB;
        for (int i = 0; i < len; ++i) {
            const double x = a[i], y = b[i];
            mixedA.push_back(r(double(r(x * m[0])) + r(y * m[1])));
            mixedB.push_back(r(double(r(x * m[2])) + r(y * m[3])));
            addedA.push_back(r(double(mixedA[i]) + 1));
            addedB.push_back(r(double(mixedB[i]) + 2));
        }
        const auto n = uint32_t(len);
        FloatMatrixMixAdd(sumA.data(), sumB.data(), a.data(), b.data(), n, m[0], m[1], m[2], m[3]);
        FloatMatrixMix(a.data(), b.data(), a.data(), b.data(), n, m[0], m[1], m[2], m[3]);
        EXPECT_EQ(a, mixedA);
        EXPECT_EQ(b, mixedB);
        EXPECT_EQ(sumA, addedA);
        EXPECT_EQ(sumB, addedB);
    }
}

TEST(FloatKernels, ClampTurnsNansIntoTheLowerBound) {
    const float nan = std::numeric_limits<float>::quiet_NaN();
    std::vector<float> x = {nan, 2, -3, 0.5f, nan};
    FloatClampInPlace(x.data(), 5, -1, 1);
    EXPECT_EQ(x, (std::vector<float>{-1, 1, -1, 0.5f, -1}));
    FloatClampInPlace(x.data(), 5, 3, 2);
    EXPECT_EQ(x, std::vector<float>(5, 2));
}

TEST(FloatKernels, SumsAndPeaks) {
    const float x[] = {1e8f, 1, 1, 1, -1e8f, 1, 1, 1};
    float result = -1;
    FloatSum(x, 8, &result);
    EXPECT_EQ(result, 6); // one running sum would lose three of them
    FloatSum(x, 0, &result);
    EXPECT_EQ(result, 0);
    for (int len = 0; len <= 20; ++len) {
        const std::vector<float> values = someValues(len, 1); // exactly as long as told
        double sum = 0, peak = 0;
        for (const float v : values) sum += v, peak = std::max(peak, std::abs(double(v)));
        FloatMaxAbs(values.data(), uint32_t(len), &result);
        EXPECT_EQ(result, peak) << len;
        FloatSum(values.data(), uint32_t(len), &result);
        EXPECT_NEAR(result, sum, 1e-6 * len * peak) << len;

        double sumAbs = 0, squares = 0;
        for (const float v : values) sumAbs += std::abs(v), squares += double(v) * v;
        FloatSumAbs(values.data(), uint32_t(len), &result);
        EXPECT_NEAR(result, sumAbs, 1e-6 * len * peak) << len;
        FloatSumSquares(values.data(), uint32_t(len), &result);
        EXPECT_NEAR(result, squares, 1e-6 * len * peak * peak) << len;
        float minimum = -1, maximum = -1;
        FloatMinMax(values.data(), uint32_t(len), &minimum, &maximum);
        EXPECT_EQ(minimum, len ? *std::min_element(values.begin(), values.end()) : 0) << len;
        EXPECT_EQ(maximum, len ? *std::max_element(values.begin(), values.end()) : 0) << len;
    }
}

TEST(CurveBlocks, FollowThePolynomials) {
    constexpr int count = 11;
    constexpr double start = -1, step = 0.25;
    const double c[] = {1.5, -2, 0.5, 3, -0.75};
    // u = 1 + 0.5 sqrt(max(0, 0.5 + 2 x)), where the root has no value below x = -0.25
    const double inner[] = {1, 0.5, 2, 0.5};
    const auto power = [](double x, const double* coef, int order) {
        double sum = 0;
        for (int i = 0; i <= order; ++i) sum += coef[i] * std::pow(x, order - i);
        return sum;
    };
    double result[4][count + 1] = {};
    float rounded[4][count + 1] = {};
    EvalQuadraticBlock_f64(c, result[0], &start, &step, count);
    EvalCubicBlock_f64(c, result[1], &start, &step, count);
    EvalFourthOrderBlock_f64(c, result[2], &start, &step, count);
    EvalBezierBlock_f64(c, inner, result[3], &start, &step, count);
    EvalQuadraticBlock_f32(c, rounded[0], &start, &step, count);
    EvalCubicBlock_f32(c, rounded[1], &start, &step, count);
    EvalFourthOrderBlock_f32(c, rounded[2], &start, &step, count);
    EvalBezierBlock_f32(c, inner, rounded[3], &start, &step, count);
    for (int i = 0; i < count; ++i) {
        const double x = start + i * step;
        EXPECT_NEAR(result[0][i], power(x, c, 2), 1e-12);
        EXPECT_NEAR(result[1][i], power(x, c, 3), 1e-12);
        EXPECT_NEAR(result[2][i], power(x, c, 4), 1e-12);
        EXPECT_NEAR(result[3][i], power(1 + 0.5 * std::sqrt(std::max(0.0, 0.5 + 2 * x)), c, 2), 1e-12);
    }
    for (int k = 0; k < 4; ++k) {
        EXPECT_EQ(result[k][count], 0);
        for (int i = 0; i <= count; ++i) EXPECT_EQ(rounded[k][i], float(result[k][i]));
    }
}

TEST(CurveBlocks, PositionsAreRunningSums) {
    const double identity[] = {0, 1, 0}, start = 0, step = 0.1;
    double x[11];
    EvalQuadraticBlock_f64(identity, x, &start, &step, 11);
    EXPECT_EQ(x[10], 0.9999999999999999);
}

} // namespace
