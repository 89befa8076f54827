// Square root and quotient by the processor's own instructions. Each file that includes this builds the loops
// for its own vectors, so all of it has to stay in an unnamed namespace and away from the standard library.
#pragma once

#include "prims/prims.h"

struct RootLoops {
    PrimsStatus (*squareRoot)(const float* src, float* dst, int len);
    PrimsStatus (*quotient)(const float* src1, const float* src2, float* dst, int len);
};
extern const RootLoops rootLoopsAvx;

namespace {

// Calls run(destination, sources...) for one vector after the other. The last one may be shorter; its missing
// elements are 1.
template<class V, class Run, class... Src> void eachVector(Run run, float* dst, int len, const Src*... src) {
    constexpr int width = sizeof(V) / sizeof(float);
    const auto load = [](const float* p) {
        V v;
        __builtin_memcpy(&v, p, sizeof v);
        return v;
    };
    long i = 0;
    for (; len - i >= width; i += width) {
        const V result = run(load(src + i)...);
        __builtin_memcpy(dst + i, &result, sizeof result);
    }
    if (i == len) return;
    const auto loadRest = [&](const float* p) {
        V v = V{} + 1;
        __builtin_memcpy(&v, p, (len - i) * sizeof(float));
        return v;
    };
    const V result = run(loadRest(src + i)...);
    __builtin_memcpy(dst + i, &result, (len - i) * sizeof(float));
}

template<class V> bool any(V mask) {
    int found = 0;
    for (unsigned k = 0; k < sizeof(V) / sizeof(int); ++k) found |= mask[k];
    return found;
}

template<class V, V (*root)(V)> PrimsStatus squareRoot(const float* src, float* dst, int len) {
    auto negative = V{} < V{};
    eachVector<V>(
        [&](V x) {
            negative |= x < 0;
            return root(x);
        },
        dst, len, src);
    return any(negative) ? PrimsDomain : PrimsOk;
}

template<class V> PrimsStatus quotient(const float* src1, const float* src2, float* dst, int len) {
    auto zero = V{} < V{};
    eachVector<V>(
        [&](V x, V y) {
            zero |= (y == 0) & (x == x);
            return x / y;
        },
        dst, len, src1, src2);
    return any(zero) ? PrimsSingularity : PrimsOk;
}

} // namespace
