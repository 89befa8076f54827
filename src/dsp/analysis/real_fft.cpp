#include "dsp/analysis/real_fft.h"

#include <bit>
#include <new>

TwRealFFT::TwRealFFT(int length) {
    FftRealSpec* spec = nullptr;
    const int order = std::countr_zero(static_cast<uint32_t>(length));
    if (FftRealInitAlloc_f32(&spec, order, FftScaleInverse, 1) != PrimsOk) throw std::bad_alloc();
    spec_.reset(spec);
    int size = 0;
    FftRealGetBufferSize_f32(spec, &size);
    buffer_.resize(size);
}
