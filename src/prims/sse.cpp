#include "prims/sse.h"

#include <cmath>
#include <cstddef>

namespace {

float greater(float held, float x) { return held > x ? held : x; }

// Four sums or maxima side by side, then the two pairs two apart. The last elements go to the first one.
template<class Step> float reduce(const float* src, uint32_t len, Step step) {
    float lanes[4] = {};
    size_t i = 0; // an index that wraps at 32 bits would keep the loop from being vectorised
    for (; len - i >= 4; i += 4)
        for (int k = 0; k < 4; ++k) lanes[k] = step(lanes[k], src[i + k]);
    for (; i < len; ++i) lanes[0] = step(lanes[0], src[i]);
    return step(step(lanes[0], lanes[2]), step(lanes[1], lanes[3]));
}

// Renders f at x, x + step and so on.
template<class T, class F> void render(T* dst, double x, double step, uint32_t count, F f) {
    for (uint32_t i = 0; i < count; ++i, x += step) dst[i] = T(f(x));
}

double quadratic(const double* c, double x) { return (x * c[1] + c[2]) + x * x * c[0]; }
double cubic(const double* c, double x) {
    const double x2 = x * x;
    return ((x * c[2] + c[3]) + x2 * x * c[0]) + x2 * c[1];
}
double fourthOrder(const double* c, double x) {
    const double x2 = x * x, x3 = x2 * x;
    return (((x * c[3] + c[4]) + x2 * c[2]) + x3 * x * c[0]) + x3 * c[1];
}
double bezier(const double* outer, const double* inner, double x) {
    const double t = x * inner[2] + inner[1];
    return quadratic(outer, std::sqrt(t > 0 ? t : 0) * inner[3] + inner[0]);
}

} // namespace

void FloatMaxAbs(const float* src, uint32_t len, float* result) {
    *result = reduce(src, len, [](float held, float x) { return greater(held, std::fabs(x)); });
}
void FloatSum(const float* src, uint32_t len, float* result) {
    *result = reduce(src, len, [](float sum, float x) { return sum + x; });
}

void FloatClampInPlace(float* srcDst, uint32_t len, float lo, float hi) {
    for (uint32_t i = 0; i < len; ++i) {
        const float x = greater(srcDst[i], lo);
        srcDst[i] = x < hi ? x : hi;
    }
}
void FloatScaleInPlace(float* srcDst, uint32_t len, float factor) {
    for (uint32_t i = 0; i < len; ++i) srcDst[i] *= factor;
}
void FloatScale(float* dst, const float* src, uint32_t len, float factor) {
    for (uint32_t i = 0; i < len; ++i) dst[i] = src[i] * factor;
}
void FloatAddScaled(float* dst, const float* src, uint32_t len, float factor) {
    for (uint32_t i = 0; i < len; ++i) dst[i] += src[i] * factor;
}
void FloatMultiply(float* dst, const float* src1, const float* src2, uint32_t len) {
    for (uint32_t i = 0; i < len; ++i) dst[i] = src1[i] * src2[i];
}
void FloatMultiplyScaled(float* dst, const float* src1, const float* src2, uint32_t len, float factor) {
    for (uint32_t i = 0; i < len; ++i) dst[i] = src1[i] * src2[i] * factor;
}
void FloatAddProductScaled(float* srcDst, const float* src1, const float* src2, uint32_t len, float factor) {
    for (uint32_t i = 0; i < len; ++i) srcDst[i] += src1[i] * src2[i] * factor;
}
void FloatMix(float* dst, const float* src1, float gain1, const float* src2, float gain2, uint32_t len) {
    for (uint32_t i = 0; i < len; ++i) dst[i] = src1[i] * gain1 + src2[i] * gain2;
}

// Both sources are read before either destination is written, since callers mix in place.
void FloatMatrixMix(float* dstA, float* dstB, const float* srcA, const float* srcB, uint32_t len, float a,
                    float b, float c, float d) {
    for (uint32_t i = 0; i < len; ++i) {
        const float x = srcA[i], y = srcB[i];
        dstA[i] = x * a + y * b;
        dstB[i] = x * c + y * d;
    }
}
void FloatMatrixMixAdd(float* dstA, float* dstB, const float* srcA, const float* srcB, uint32_t len, float a,
                       float b, float c, float d) {
    for (uint32_t i = 0; i < len; ++i) {
        const float x = srcA[i], y = srcB[i];
        dstA[i] += x * a + y * b;
        dstB[i] += x * c + y * d;
    }
}

void EvalQuadraticBlock_f64(const double* coef, double* dst, const double* start, const double* step,
                            uint32_t count) {
    render(dst, *start, *step, count, [=](double x) { return quadratic(coef, x); });
}
void EvalQuadraticBlock_f32(const double* coef, float* dst, const double* start, const double* step,
                            uint32_t count) {
    render(dst, *start, *step, count, [=](double x) { return quadratic(coef, x); });
}
void EvalCubicBlock_f64(const double* coef, double* dst, const double* start, const double* step,
                        uint32_t count) {
    render(dst, *start, *step, count, [=](double x) { return cubic(coef, x); });
}
void EvalCubicBlock_f32(const double* coef, float* dst, const double* start, const double* step,
                        uint32_t count) {
    render(dst, *start, *step, count, [=](double x) { return cubic(coef, x); });
}
void EvalFourthOrderBlock_f64(const double* coef, double* dst, const double* start, const double* step,
                              uint32_t count) {
    render(dst, *start, *step, count, [=](double x) { return fourthOrder(coef, x); });
}
void EvalFourthOrderBlock_f32(const double* coef, float* dst, const double* start, const double* step,
                              uint32_t count) {
    render(dst, *start, *step, count, [=](double x) { return fourthOrder(coef, x); });
}
void EvalBezierBlock_f64(const double* outer, const double* inner, double* dst, const double* start,
                         const double* step, uint32_t count) {
    render(dst, *start, *step, count, [=](double x) { return bezier(outer, inner, x); });
}
void EvalBezierBlock_f32(const double* outer, const double* inner, float* dst, const double* start,
                         const double* step, uint32_t count) {
    render(dst, *start, *step, count, [=](double x) { return bezier(outer, inner, x); });
}
