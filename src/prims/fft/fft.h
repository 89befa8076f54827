// The real fast Fourier transform.
#pragma once

#include "prims/prims.h"

#include <cstdint>

struct FftBody;

constexpr int32_t fftTag = 6;

// What a transform of one length needs to know. FftRealInitAlloc_f32 makes one, FftRealFreeSpec_f32 takes it
// back; in between it is only read, so one record serves any number of threads.
struct alignas(32) FftRealSpec {
    int32_t tag; // fftTag while the record is valid
    int32_t order;
    int32_t scaleForward, scaleInverse; // whether that direction multiplies by `scale`
    float scale;
    int32_t hint;
    int32_t workSize; // bytes of work buffer asked of the caller, without the room to align it
    int32_t ownedByLibrary;
    const FftBody* body; // the code that the factors are laid out for
    const float* passFactors;
    const float* recombineFactors;
};

// Which direction divides by the length N: the forward one, the inverse one, each by the square root of N, or
// none (a round trip then multiplies by N).
enum FftScaling { FftScaleForward = 1, FftScaleInverse = 2, FftScaleBoth = 4, FftScaleNone = 8 };

// Makes a record for transforms of 2^order values, order 0 to 27. `hint` is kept and changes nothing.
PrimsStatus FftRealInitAlloc_f32(FftRealSpec** out, int order, int flag, int hint);

// The bytes of work buffer that the transforms want; the buffer may lie at any address.
PrimsStatus FftRealGetBufferSize_f32(const FftRealSpec* spec, int* size);

// Both transforms work in place. The spectrum of N real values is packed into N floats: the real values at 0
// and at half the rate, then real and imaginary part of each value between. Without a buffer they allocate
// one for the call, and so they do at level 0 and for the longest lengths, where the size reported is too
// small.
PrimsStatus FftRealForward_f32(float* srcDst, const FftRealSpec* spec, uint8_t* buffer);
PrimsStatus FftRealInverse_f32(float* srcDst, const FftRealSpec* spec, uint8_t* buffer);

PrimsStatus FftRealFreeSpec_f32(FftRealSpec* spec);
