#include "prims/vector_bodies.h"

extern constexpr VectorBodies vectorBodiesAvx = Bodies<VectorRules>::table;
