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
