#include "prims/math/root_loops.h"

#include <immintrin.h>

namespace {

using Vector = float __attribute__((vector_size(32)));
Vector root(Vector x) { return _mm256_sqrt_ps(x); }

} // namespace

extern constexpr RootLoops rootLoopsAvx = {squareRoot<Vector, root>, quotient<Vector>};
