// The time of the primitives that the sound path calls most, for each kind of processor that has code of its
// own.
#include "prims/iir.h"
#include "prims/math/vector_math.h"
#include "prims/processor.h"
#include "prims/sse.h"
#include "prims/vector.h"
#include "timing.h"

#include <cstdio>
#include <vector>

namespace {

constexpr int length = 512; // elements, about a block of sound

// Room for complex numbers. Ones stay finite whatever is done to them this often.
std::vector<float> x(2 * length, 1), y(2 * length, 1), z(2 * length, 1);
std::vector<double> wide(length, 1);
IirState *chain = nullptr, *floatChain = nullptr;
float result, other;

const struct {
    const char* name;
    PrimsStatus (*run)();
} entries[] = {
    {"VecCopy_f32", [] { return VecCopy_f32(x.data(), z.data(), length); }},
    {"VecSet_f32", [] { return VecSet_f32(1, z.data(), length); }},
    {"VecAdd_f32", [] { return VecAdd_f32(x.data(), y.data(), z.data(), length); }},
    {"VecAddConstInPlace_f32", [] { return VecAddConstInPlace_f32(1e-15f, x.data(), length); }},
    {"VecAddProduct_f32", [] { return VecAddProduct_f32(x.data(), y.data(), z.data(), length); }},
    {"VecSqr_f32", [] { return VecSqr_f32(x.data(), z.data(), length); }},
    {"VecAbs_f32", [] { return VecAbs_f32(x.data(), z.data(), length); }},
    {"VecClampBelowInPlace_f32", [] { return VecClampBelowInPlace_f32(x.data(), length, 0); }},
    {"VecClampBelowInPlace_f64", [] { return VecClampBelowInPlace_f64(wide.data(), length, 0); }},
    {"VecMax_f32", [] { return VecMax_f32(x.data(), length, &result); }},
    {"VecMinMax_f32", [] { return VecMinMax_f32(x.data(), length, &result, &other); }},
    {"VecDotProduct_f32", [] { return VecDotProduct_f32(x.data(), y.data(), length, &result); }},
    {"VecMulComplex_f32", [] { return VecMulComplex_f32(x.data(), y.data(), z.data(), length); }},
    {"VecMagnitudeComplex_f32", [] { return VecMagnitudeComplex_f32(x.data(), z.data(), length); }},
    {"VecPhaseComplex_f32", [] { return VecPhaseComplex_f32(x.data(), z.data(), length); }},
    {"WindowHann_f32", [] { return WindowHann_f32(x.data(), z.data(), length); }},
    {"VecSqrt_f32", [] { return VecSqrt_f32(x.data(), z.data(), length); }},
    {"VecDiv_f32", [] { return VecDiv_f32(x.data(), y.data(), z.data(), length); }},
    {"FloatMaxAbs", [] { return FloatMaxAbs(x.data(), length, &result), PrimsOk; }},
    {"FloatSum", [] { return FloatSum(x.data(), length, &result), PrimsOk; }},
    {"FloatClampInPlace", [] { return FloatClampInPlace(x.data(), length, 0, 2), PrimsOk; }},
    {"FloatScaleInPlace", [] { return FloatScaleInPlace(x.data(), length, 1), PrimsOk; }},
    {"FloatMultiply", [] { return FloatMultiply(z.data(), x.data(), y.data(), length), PrimsOk; }},
    {"IirProcess_f32_f64taps, 4 sections",
     [] { return IirProcess_f32_f64taps(x.data(), z.data(), length, chain); }},
    {"IirProcess_f32_f32taps, 4 sections",
     [] { return IirProcess_f32_f32taps(x.data(), z.data(), length, floatChain); }},
};

} // namespace

int main() {
    std::vector<double> taps;
    for (int i = 0; i < 4; ++i) taps.insert(taps.end(), {0.2, 0.4, 0.2, 1, -0.4, 0.2});
    const std::vector<float> floatTaps(taps.begin(), taps.end());
    if (IirInitAllocBiquad_f64taps(&chain, taps.data(), 4, nullptr) != PrimsOk ||
        IirInitAllocBiquad_f32taps(&floatChain, floatTaps.data(), 4, nullptr) != PrimsOk)
        return 1;

    std::printf("ns for %d elements                   plain     SSE     AVX\n", length);
    for (const auto& entry : entries) {
        std::printf("%-36s", entry.name);
        for (const int code : {-1, 32, 70}) {
            if (code == 70 && !PrimsIsAvxUsable()) continue;
            PrimsSelectLevelByCode(code);
            std::printf("%8.0f", 1e9 * BestSeconds(500, 64, entry.run));
        }
        std::printf("\n");
    }
    IirFreeState_f64taps(chain);
    IirFreeState_f32taps(floatChain);
}
