#include "plugin/upsampler.h"

#include "prims/vector.h"

#include <algorithm>
#include <cmath>
#include <new>
#include <numbers>

namespace {

using std::numbers::pi;

/// From this rate on, the longer kernel keeps the same steepness at the edge of hearing.
bool NeedsLongKernel(double rate) { return rate > 200000.0; }

void SetSilence(TwList<float>& list, int count) {
    list.SetCount(count);
    std::fill(list.begin(), list.end(), 0.0f);
}

} // namespace

int TwUpsampler::Stage::Latency(double hostRate, int factor, bool highQuality) {
    if (factor < 2 || !highQuality) return 0;
    // Each direction waits for a block and is late by half a kernel, which is as long as the block.
    return 2 * (NeedsLongKernel(factor * hostRate) ? 2048 + 1024 : 512 + 256) / factor;
}

TwUpsampler::Stage::Stage(double hostRate, int factor, bool highQuality) : factor_(factor) {
    const double rate = factor * hostRate;
    if (!highQuality) {
        DesignLowPassCascade(lowPass_, 20000.0 / 44100.0 * hostRate, rate, 10);
        return;
    }
    const int order = NeedsLongKernel(rate) ? 12 : 10;
    FftRealSpec* transform = nullptr;
    int memory = 0;
    if (FftRealInitAlloc_f32(&transform, order, FftScaleInverse, 1) != PrimsOk) throw std::bad_alloc();
    transform_.reset(transform);
    FftRealGetBufferSize_f32(transform, &memory);
    transformMemory_.SetCount(std::max(memory, 1));
    block_ = 1 << (order - 1);
    work_.SetCount(2 * block_);
    DesignKernel(0.49 / factor);
}

/// A windowed sinc of `block_` + 1 taps. The cut-off is in parts of the raised rate.
void TwUpsampler::Stage::DesignKernel(double cutoff) {
    const int length = block_ + 1, centre = block_ / 2;
    const double beta = 0.1102 * (170.0 - 8.7); // 170 dB of attenuation
    const double peak = std::cyl_bessel_i(0.0, beta);
    SetSilence(kernel_, 2 * block_);
    for (int i = 0; i < length; ++i) {
        const double x = pi * (i - centre);
        const double sinc = i == centre ? 2.0 * cutoff : std::sin(2.0 * cutoff * x) / x;
        // The window's centre lies half a sample behind the kernel's.
        const double w = 2.0 * i / length - 1.0;
        const double window = std::cyl_bessel_i(0.0, beta * std::sqrt(1.0 - w * w)) / peak;
        kernel_[i] = static_cast<float>(sinc * window);
    }
    FftRealForward_f32(kernel_.begin(), transform_.get(), transformMemory_.begin());
}

/// The second half of the block must be silent; it receives what reaches into the next one.
void TwUpsampler::Stage::Convolve(float* block) {
    FftRealForward_f32(block, transform_.get(), transformMemory_.begin());
    // The first pair holds two real values: those at 0 and at half the rate.
    block[0] *= kernel_[0];
    block[1] *= kernel_[1];
    VecMulComplex_f32(block + 2, kernel_.begin() + 2, block + 2, block_ - 1);
    FftRealInverse_f32(block, transform_.get(), transformMemory_.begin());
}

void TwUpsampler::Reset(Stage& stage, int largestBlock) {
    stage_ = &stage;
    for (Buffers* buffers : {&up_, &down_}) {
        SetSilence(buffers->waiting, stage.block_);
        SetSilence(buffers->ready, stage.block_);
        SetSilence(buffers->overlap, stage.block_);
        buffers->position = 0;
        for (TwIIRFilter& state : buffers->states) state.Reset();
    }
    Reserve(stage.factor_ * largestBlock);
}

void TwUpsampler::Reserve(int count) {
    if (input_.Count() >= count) return;
    input_.SetCount(count);
    output_.SetCount(count);
}

void TwUpsampler::Upsample(const float* samples, int count) {
    const int factor = stage_->factor_;
    Reserve(factor * count);
    // Zeros between the samples take away level, which the factor gives back.
    std::fill_n(input_.begin(), factor * count, 0.0f);
    for (int i = 0; i < count; ++i) input_[factor * i] = samples[i] * factor;
    Filter(up_, input_.begin(), factor * count);
    std::fill_n(output_.begin(), factor * count, 0.0f);
}

void TwUpsampler::Downsample(float* samples, int count) {
    const int factor = stage_->factor_;
    Filter(down_, output_.begin(), factor * count);
    for (int i = 0; i < count; ++i) samples[i] = output_[factor * i];
}

void TwUpsampler::Filter(Buffers& buffers, float* samples, int count) {
    const int block = stage_->block_;
    if (block == 0) return ProcessBiquadCascade(stage_->lowPass_, buffers.states, samples, samples, count);
    while (count > 0) {
        const int part = std::min(count, block - buffers.position);
        std::copy_n(samples, part, buffers.waiting.begin() + buffers.position);
        std::copy_n(buffers.ready.begin() + buffers.position, part, samples);
        samples += part;
        count -= part;
        buffers.position += part;
        if (buffers.position < block) continue;

        buffers.position = 0;
        float* work = stage_->work_.begin();
        std::copy_n(buffers.waiting.begin(), block, work);
        std::fill_n(work + block, block, 0.0f);
        stage_->Convolve(work);
        VecAdd_f32(work, buffers.overlap.begin(), buffers.ready.begin(), block);
        std::copy_n(work + block, block, buffers.overlap.begin());
    }
}
