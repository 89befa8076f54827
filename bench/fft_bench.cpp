// The time of the real transform at the lengths that the product uses, beside FFTW's where that is installed.
#include "prims/fft/fft.h"
#include "timing.h"

#ifdef HAVE_FFTW
#include <fftw3.h>
#endif

#include <algorithm>
#include <cstdio>
#include <vector>

namespace {

// The best of many short runs is what the processor can do while other programs keep quiet.
template<class Run> void keepBest(double& microseconds, Run run) {
    microseconds = std::min(microseconds, 1e6 * MeasureSeconds(16, run));
}

void measure(int order) {
    // Silence takes as long as any other signal, and stays finite however often it is transformed.
    const size_t count = size_t(1) << order;
    std::vector<float> data(count);
    FftRealSpec* spec = nullptr;
    int size = 0;
    if (FftRealInitAlloc_f32(&spec, order, FftScaleNone, 0) != PrimsOk) return;
    FftRealGetBufferSize_f32(spec, &size);
    std::vector<uint8_t> buffer(size);
    double forward = 1e9, inverse = 1e9;
#ifdef HAVE_FFTW
    double otherForward = 1e9, otherInverse = 1e9;
    float* const other = fftwf_alloc_real(count + 2);
    auto* const bins = reinterpret_cast<fftwf_complex*>(other);
    const fftwf_plan planForward = fftwf_plan_dft_r2c_1d(int(count), other, bins, FFTW_MEASURE);
    const fftwf_plan planInverse = fftwf_plan_dft_c2r_1d(int(count), bins, other, FFTW_MEASURE);
    std::fill_n(other, count + 2, 0.0f);
#endif
    for (int round = 0; round < 3000; ++round) {
        keepBest(forward, [&] { FftRealForward_f32(data.data(), spec, buffer.data()); });
        keepBest(inverse, [&] { FftRealInverse_f32(data.data(), spec, buffer.data()); });
#ifdef HAVE_FFTW
        keepBest(otherForward, [&] { fftwf_execute(planForward); });
        keepBest(otherInverse, [&] { fftwf_execute(planInverse); });
#endif
    }
    std::printf("order %d: forward %6.2f us, inverse %6.2f us", order, forward, inverse);
#ifdef HAVE_FFTW
    std::printf(";  FFTW %6.2f and %6.2f us;  ratio %.2f and %.2f", otherForward, otherInverse,
                forward / otherForward, inverse / otherInverse);
    fftwf_destroy_plan(planForward);
    fftwf_destroy_plan(planInverse);
    fftwf_free(other);
#endif
    std::printf("\n");
    FftRealFreeSpec_f32(spec);
}

} // namespace

int main() {
    std::printf("processor level %d\n", PrimsCpuLevel);
    for (int order = 10; order <= 14; ++order) measure(order);
}
