// Recursive filters over blocks of floats, in double or single precision.
#pragma once

#include "prims/prims.h"

// One second-order section as a plain value: y = b0 x + b1 x' + b2 x'' - a1 y' - a2 y''. `d0` and `d1` carry
// it from one sample to the next and survive a change of the taps. With a vector of doubles for V it runs
// several filters side by side, which is how many filters on one signal become fast.
template<class V> struct Biquad {
    V b0, b1, b2, a1, a2;
    V d0, d1;
};

// Filters one value. Every file gets code of its own, so this may also serve files for newer processors.
template<class V> [[gnu::always_inline]] static inline V biquad(Biquad<V>& section, V x) {
    const V y = section.b0 * x + section.d0;
    section.d0 = (section.b1 * x + section.d1) - section.a1 * y;
    section.d1 = section.b2 * x - section.a2 * y;
    return y;
}

// A filter as a record on the heap: either a chain of second-order sections or one section of any order. It
// belongs to whoever created it, until the IirFreeState of its family takes it back. With double taps, values
// stay in double precision from the first section to the last.
//
// Taps come as b0 b1 ... bN, a0 a1 ... aN for each section and are divided by a0. A zero a0 gives
// PrimsDivideByZero, in a chain also a zero b0; sections before it then have their new taps, it and the later
// ones the old. Delays are N values a section, null for silence.
//
// Nothing is locked: different records may run on different threads, one record on one at a time.
struct IirState;

// `out` is written only on success.
PrimsStatus IirInitAllocBiquad_f64taps(IirState** out, const double* taps, int sections,
                                       const double* delays);
PrimsStatus IirInitAlloc_f64taps(IirState** out, const double* taps, int order, const double* delays);
PrimsStatus IirSetTaps_f64taps(const double* taps, IirState* state);
PrimsStatus IirProcess_f32_f64taps(const float* src, float* dst, int len, IirState* state);

PrimsStatus IirFreeState_f64taps(IirState* state);
// Releases a record of another family. The tag in its first four bytes tells them apart.
PrimsStatus IirFreeState_f64tapsAlt(IirState* state);

// The same in single precision throughout.
PrimsStatus IirInitAllocBiquad_f32taps(IirState** out, const float* taps, int sections, const float* delays);
PrimsStatus IirInitAlloc_f32taps(IirState** out, const float* taps, int order, const float* delays);
// A chain whose sections keep their last two inputs and outputs, older ones first. These four are the delays
// of a section here, and b0 may be zero.
PrimsStatus IirInitAllocDirect_f32taps(IirState** out, const float* taps, int sections, const float* delays);
PrimsStatus IirSetTaps_f32taps(const float* taps, IirState* state);
PrimsStatus IirProcess_f32_f32taps(const float* src, float* dst, int len, IirState* state);
PrimsStatus IirFreeState_f32taps(IirState* state);
