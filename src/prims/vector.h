// Element-wise arithmetic, extremes, conversions and windows over plain arrays.
//
// Lengths count elements, for complex data pairs of a real and an imaginary part, and start at 1 (3 for the
// windows). Arrays need no alignment. A destination may be one of the sources; arrays that overlap in another
// way are for VecMove_f32 only, and for VecAddProduct_f32, which then works in order of the elements.
//
// Results are the same at every level of the processor, except where a comment names a difference and in the
// last bits of sums and windows.
#pragma once

#include "prims/prims.h"

// Which elements a threshold replaces: those that are less than the level or those that are greater.
enum PrimsRelation { PrimsLess = 0, PrimsGreater = 4 };

struct VectorBodies {
    PrimsStatus (*VecZero_f32)(float* dst, int len);
    PrimsStatus (*VecZero_f64)(double* dst, int len);
    PrimsStatus (*VecSet_f32)(float value, float* dst, int len);
    PrimsStatus (*VecSet_f64)(double value, double* dst, int len);
    PrimsStatus (*VecCopy_f32)(const float* src, float* dst, int len);
    PrimsStatus (*VecCopy_f64)(const double* src, double* dst, int len);
    PrimsStatus (*VecMove_f32)(const float* src, float* dst, int len);

    // Adding 0 changes no bit; multiplying by 0 stores +0 even over a NaN, by 1 it changes no bit.
    PrimsStatus (*VecAddConst_f32)(const float* src, float value, float* dst, int len);
    PrimsStatus (*VecAddConstInPlace_f32)(float value, float* srcDst, int len);
    PrimsStatus (*VecAddConstInPlace_f64)(double value, double* srcDst, int len);
    PrimsStatus (*VecMulConst_f64)(const double* src, double value, double* dst, int len);
    PrimsStatus (*VecMulConstInPlace_f32)(float value, float* srcDst, int len);
    PrimsStatus (*VecMulConstInPlace_f64)(double value, double* srcDst, int len);

    PrimsStatus (*VecAdd_f32)(const float* src1, const float* src2, float* dst, int len);
    PrimsStatus (*VecAddInPlace_f32)(const float* src, float* srcDst, int len);
    PrimsStatus (*VecSub_f32)(const float* src1, const float* src2, float* dst, int len); // src2 - src1
    PrimsStatus (*VecSubInPlace_f32)(const float* src, float* srcDst, int len);           // srcDst - src
    PrimsStatus (*VecAddProduct_f32)(const float* src1, const float* src2, float* srcDst, int len);
    PrimsStatus (*VecSqr_f32)(const float* src, float* dst, int len);
    PrimsStatus (*VecSqr_f64)(const double* src, double* dst, int len);
    PrimsStatus (*VecSqrInPlace_f32)(float* srcDst, int len);
    PrimsStatus (*VecSqrInPlace_f64)(double* srcDst, int len);
    PrimsStatus (*VecAbs_f32)(const float* src, float* dst, int len);
    PrimsStatus (*VecAbsInPlace_f32)(float* srcDst, int len);
    PrimsStatus (*VecFlip_f32)(const float* src, float* dst, int len); // last element first
    PrimsStatus (*VecFlipInPlace_f32)(float* srcDst, int len);
    PrimsStatus (*VecConvertInt16_f32)(const int16_t* src, float* dst, int len);
    PrimsStatus (*VecConvertInt32_f32)(const int32_t* src, float* dst, int len);

    // Elements beyond the level become the level. So does a NaN from level 1 on; at level 0 it stays.
    PrimsStatus (*VecClampBelowInPlace_f32)(float* srcDst, int len, float level);
    PrimsStatus (*VecClampBelowInPlace_f64)(double* srcDst, int len, double level);
    PrimsStatus (*VecClampAboveInPlace_f64)(double* srcDst, int len, double level);
    PrimsStatus (*VecThresholdInPlace_f32)(float* srcDst, int len, float level, int relation);
    PrimsStatus (*VecThresholdInPlace_f64)(double* srcDst, int len, double level, int relation);

    // Level 0 passes over a NaN unless it comes first. From level 1 on a NaN at the end is the result of
    // VecMax and VecMin, and others may hide the extreme.
    PrimsStatus (*VecMax_f32)(const float* src, int len, float* max);
    PrimsStatus (*VecMin_f32)(const float* src, int len, float* min);
    PrimsStatus (*VecMinMax_f32)(const float* src, int len, float* min, float* max);
    // The first of equal extremes. A NaN is passed over unless it comes first. Without an index these are
    // VecMax and VecMin.
    PrimsStatus (*VecMaxWithIndex_f32)(const float* src, int len, float* max, int* index);
    PrimsStatus (*VecMinWithIndex_f32)(const float* src, int len, float* min, int* index);

    PrimsStatus (*VecDotProduct_f32)(const float* src1, const float* src2, int len, float* result);

    PrimsStatus (*VecMulComplex_f32)(const float* src1, const float* src2, float* dst, int len);
    PrimsStatus (*VecMulComplexInPlace_f32)(const float* src, float* srcDst, int len);
    // From level 1 on in single precision, so magnitudes below 1e-19 lose theirs.
    PrimsStatus (*VecMagnitudeComplex_f32)(const float* src, float* dst, int len);
    // Radians from -pi to pi. From level 1 on a zero has the phase +0 whatever its signs.
    PrimsStatus (*VecPhaseComplex_f32)(const float* src, float* dst, int len);
    PrimsStatus (*VecPhase_f32)(const float* re, const float* im, float* dst, int len);

    // Symmetric windows that are 0 at both ends.
    PrimsStatus (*WindowBartlettInPlace_f32)(float* srcDst, int len);
    PrimsStatus (*WindowBlackmanInPlace_f32)(float* srcDst, int len);
    PrimsStatus (*WindowHannInPlace_f32)(float* srcDst, int len);
    // The Blackman window above has an alpha of -0.16.
    PrimsStatus (*WindowBartlett_f32)(const float* src, float* dst, int len);
    PrimsStatus (*WindowBlackman_f32)(const float* src, float* dst, int len, float alpha);
    PrimsStatus (*WindowHann_f32)(const float* src, float* dst, int len);
    PrimsStatus (*WindowBartlettComplex_f32)(const float* src, float* dst, int len);
    PrimsStatus (*WindowBlackmanComplex_f32)(const float* src, float* dst, int len, float alpha);
    PrimsStatus (*WindowHannComplex_f32)(const float* src, float* dst, int len);
};
extern const PrimsTable<VectorBodies> vectorBodies;

template<auto Body> using VectorEntry = PrimsEntry<Body, vectorBodies>;

inline constexpr VectorEntry<&VectorBodies::VecZero_f32> VecZero_f32;
inline constexpr VectorEntry<&VectorBodies::VecZero_f64> VecZero_f64;
inline constexpr VectorEntry<&VectorBodies::VecSet_f32> VecSet_f32;
inline constexpr VectorEntry<&VectorBodies::VecSet_f64> VecSet_f64;
inline constexpr VectorEntry<&VectorBodies::VecCopy_f32> VecCopy_f32;
inline constexpr VectorEntry<&VectorBodies::VecCopy_f64> VecCopy_f64;
inline constexpr VectorEntry<&VectorBodies::VecMove_f32> VecMove_f32;
inline constexpr VectorEntry<&VectorBodies::VecAddConst_f32> VecAddConst_f32;
inline constexpr VectorEntry<&VectorBodies::VecAddConstInPlace_f32> VecAddConstInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecAddConstInPlace_f64> VecAddConstInPlace_f64;
inline constexpr VectorEntry<&VectorBodies::VecMulConst_f64> VecMulConst_f64;
inline constexpr VectorEntry<&VectorBodies::VecMulConstInPlace_f32> VecMulConstInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecMulConstInPlace_f64> VecMulConstInPlace_f64;
inline constexpr VectorEntry<&VectorBodies::VecAdd_f32> VecAdd_f32;
inline constexpr VectorEntry<&VectorBodies::VecAddInPlace_f32> VecAddInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecSub_f32> VecSub_f32;
inline constexpr VectorEntry<&VectorBodies::VecSubInPlace_f32> VecSubInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecAddProduct_f32> VecAddProduct_f32;
inline constexpr VectorEntry<&VectorBodies::VecSqr_f32> VecSqr_f32;
inline constexpr VectorEntry<&VectorBodies::VecSqr_f64> VecSqr_f64;
inline constexpr VectorEntry<&VectorBodies::VecSqrInPlace_f32> VecSqrInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecSqrInPlace_f64> VecSqrInPlace_f64;
inline constexpr VectorEntry<&VectorBodies::VecAbs_f32> VecAbs_f32;
inline constexpr VectorEntry<&VectorBodies::VecAbsInPlace_f32> VecAbsInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecFlip_f32> VecFlip_f32;
inline constexpr VectorEntry<&VectorBodies::VecFlipInPlace_f32> VecFlipInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecConvertInt16_f32> VecConvertInt16_f32;
inline constexpr VectorEntry<&VectorBodies::VecConvertInt32_f32> VecConvertInt32_f32;
inline constexpr VectorEntry<&VectorBodies::VecClampBelowInPlace_f32> VecClampBelowInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecClampBelowInPlace_f64> VecClampBelowInPlace_f64;
inline constexpr VectorEntry<&VectorBodies::VecClampAboveInPlace_f64> VecClampAboveInPlace_f64;
inline constexpr VectorEntry<&VectorBodies::VecThresholdInPlace_f32> VecThresholdInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecThresholdInPlace_f64> VecThresholdInPlace_f64;
inline constexpr VectorEntry<&VectorBodies::VecMax_f32> VecMax_f32;
inline constexpr VectorEntry<&VectorBodies::VecMin_f32> VecMin_f32;
inline constexpr VectorEntry<&VectorBodies::VecMinMax_f32> VecMinMax_f32;
inline constexpr VectorEntry<&VectorBodies::VecMaxWithIndex_f32> VecMaxWithIndex_f32;
inline constexpr VectorEntry<&VectorBodies::VecMinWithIndex_f32> VecMinWithIndex_f32;
inline constexpr VectorEntry<&VectorBodies::VecDotProduct_f32> VecDotProduct_f32;
inline constexpr VectorEntry<&VectorBodies::VecMulComplex_f32> VecMulComplex_f32;
inline constexpr VectorEntry<&VectorBodies::VecMulComplexInPlace_f32> VecMulComplexInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::VecMagnitudeComplex_f32> VecMagnitudeComplex_f32;
inline constexpr VectorEntry<&VectorBodies::VecPhaseComplex_f32> VecPhaseComplex_f32;
inline constexpr VectorEntry<&VectorBodies::VecPhase_f32> VecPhase_f32;
inline constexpr VectorEntry<&VectorBodies::WindowBartlettInPlace_f32> WindowBartlettInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::WindowBlackmanInPlace_f32> WindowBlackmanInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::WindowHannInPlace_f32> WindowHannInPlace_f32;
inline constexpr VectorEntry<&VectorBodies::WindowBartlett_f32> WindowBartlett_f32;
inline constexpr VectorEntry<&VectorBodies::WindowBlackman_f32> WindowBlackman_f32;
inline constexpr VectorEntry<&VectorBodies::WindowHann_f32> WindowHann_f32;
inline constexpr VectorEntry<&VectorBodies::WindowBartlettComplex_f32> WindowBartlettComplex_f32;
inline constexpr VectorEntry<&VectorBodies::WindowBlackmanComplex_f32> WindowBlackmanComplex_f32;
inline constexpr VectorEntry<&VectorBodies::WindowHannComplex_f32> WindowHannComplex_f32;
