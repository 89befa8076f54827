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

// Each line of vector_entries.h is a function that callers use, and a pointer to its code in the record of a
// level.
struct VectorBodies {
#define VECTOR_ENTRY(name, ...) PrimsStatus (*name)(__VA_ARGS__);
#include "prims/vector_entries.h"
};
extern const PrimsTable<VectorBodies> vectorBodies;

#define VECTOR_ENTRY(name, ...) inline constexpr PrimsEntry<&VectorBodies::name, vectorBodies> name;
#include "prims/vector_entries.h"
