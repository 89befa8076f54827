#include "prims/vector.h"

#include "prims/vector_bodies.h"

extern const VectorBodies vectorBodiesAvx;

constexpr PrimsTable<VectorBodies> vectorBodies = {
    &Bodies<GenericRules>::table,
    &Bodies<VectorRules>::table,
    &Bodies<VectorRules>::table,
    &Bodies<VectorRules>::table,
    &vectorBodiesAvx,
};
