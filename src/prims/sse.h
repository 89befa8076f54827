// Arithmetic over blocks of floats, and curves rendered into blocks, without checks or status.
//
// A length of 0 writes nothing (and gives the result 0). A destination may be one of the sources. Each
// operation is rounded to float, in the order that the formulas show.
#pragma once

#include <cstdint>

void FloatMaxAbs(const float* src, uint32_t len, float* result);
void FloatSum(const float* src, uint32_t len, float* result);

// A NaN becomes `lo`; when `lo` is above `hi`, everything becomes `hi`.
void FloatClampInPlace(float* srcDst, uint32_t len, float lo, float hi);
void FloatScaleInPlace(float* srcDst, uint32_t len, float factor);
void FloatScale(float* dst, const float* src, uint32_t len, float factor);
// dst += src * factor
void FloatAddScaled(float* dst, const float* src, uint32_t len, float factor);
void FloatMultiply(float* dst, const float* src1, const float* src2, uint32_t len);
// dst = src1 * src2 * factor
void FloatMultiplyScaled(float* dst, const float* src1, const float* src2, uint32_t len, float factor);
// srcDst += src1 * src2 * factor
void FloatAddProductScaled(float* srcDst, const float* src1, const float* src2, uint32_t len, float factor);
// dst = src1 * gain1 + src2 * gain2
void FloatMix(float* dst, const float* src1, float gain1, const float* src2, float gain2, uint32_t len);
// dstA = srcA * a + srcB * b, dstB = srcA * c + srcB * d; the second one adds them to the destinations.
void FloatMatrixMix(float* dstA, float* dstB, const float* srcA, const float* srcB, uint32_t len, float a,
                    float b, float c, float d);
void FloatMatrixMixAdd(float* dstA, float* dstB, const float* srcA, const float* srcB, uint32_t len, float a,
                       float b, float c, float d);

// Polynomials, highest power first, at *start, *start + *step and so on: each position is the one before plus
// the step, in double precision.
void EvalQuadraticBlock_f64(const double* coef, double* dst, const double* start, const double* step,
                            uint32_t count);
void EvalQuadraticBlock_f32(const double* coef, float* dst, const double* start, const double* step,
                            uint32_t count);
void EvalCubicBlock_f64(const double* coef, double* dst, const double* start, const double* step,
                        uint32_t count);
void EvalCubicBlock_f32(const double* coef, float* dst, const double* start, const double* step,
                        uint32_t count);
void EvalFourthOrderBlock_f64(const double* coef, double* dst, const double* start, const double* step,
                              uint32_t count);
void EvalFourthOrderBlock_f32(const double* coef, float* dst, const double* start, const double* step,
                              uint32_t count);
// outer(u) with three coefficients, where u = p + s * sqrt(max(0, q + r * x)) and inner = {p, q, r, s}.
void EvalBezierBlock_f64(const double* outer, const double* inner, double* dst, const double* start,
                         const double* step, uint32_t count);
void EvalBezierBlock_f32(const double* outer, const double* inner, float* dst, const double* start,
                         const double* step, uint32_t count);
