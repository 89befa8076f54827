// Elementary functions of whole arrays.
//
// Lengths count elements and start at 1. Arrays need no alignment, and a destination may be one of the
// sources. Every element is computed, whatever the others hold. The status is 0 or names the last element out
// of the ordinary: overflow, underflow, a singularity (logarithm of zero, division by zero) or an argument
// outside the domain.
//
// The functions named Alt trade accuracy for speed from processor level 1 on.
#pragma once

#include "prims/prims.h"

PrimsStatus VecLn_f64(const double* src, double* dst, int len);
PrimsStatus VecLnAlt_f64(const double* src, double* dst, int len); // 21 bits
PrimsStatus VecExp_f64(const double* src, double* dst, int len);
PrimsStatus VecExpAlt_f64(const double* src, double* dst, int len); // 28 bits
PrimsStatus VecSqrt_f32(const float* src, float* dst, int len);
PrimsStatus VecSqrtAlt_f32(const float* src, float* dst, int len);                    // 11 bits
PrimsStatus VecDiv_f32(const float* src1, const float* src2, float* dst, int len);    // src1 / src2
PrimsStatus VecDivAlt_f32(const float* src1, const float* src2, float* dst, int len); // 11 bits
PrimsStatus VecSinCos_f32(const float* src, float* sinDst, float* cosDst, int len);
PrimsStatus VecSinCosAlt_f32(const float* src, float* sinDst, float* cosDst, int len); // 16 bits
PrimsStatus VecLog10_f32(const float* src, float* dst, int len);
PrimsStatus VecLog10Alt_f32(const float* src, float* dst, int len); // 14 bits
PrimsStatus VecPowScalar_f32(const float* src, float exponent, float* dst, int len);
PrimsStatus VecPowScalarAlt_f32(const float* src, float exponent, float* dst, int len); // 3 and 4 as products
PrimsStatus VecPow_f32(const float* src1, const float* src2, float* dst, int len);
PrimsStatus VecPowAlt_f32(const float* src1, const float* src2, float* dst, int len); // the same
