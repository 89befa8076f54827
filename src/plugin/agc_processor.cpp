#include "plugin/agc_processor.h"

#include "prims/sse.h"
#include "prims/vector.h"

#include <algorithm>
#include <cmath>

void TwAGCProcessor::Setup(double sampleRate, int channels, int latency, int largestBlock,
                           double averagingTime) {
    weighting_[0].Design(TwAudioFilters::HighShelf, 4.0, 1501.5, sampleRate, 0.7072);
    weighting_[1].Design(TwAudioFilters::HighPass, 0.0, 38.05, sampleRate, 0.5);
    const double level = std::pow(10.0, 0.00216);
    for (double* tap : {&weighting_[1].b0, &weighting_[1].b1, &weighting_[1].b2}) *tap *= level;

    for (Side* side : {&input_, &output_}) {
        side->power.SetLength(static_cast<int>(sampleRate * averagingTime));
        for (auto& states : side->states)
            for (TwIIRFilter& state : states) state.Reset();
    }
    for (int i = 0; i < std::min(channels, MaxChannels); ++i) {
        delays_[i].SetLength(latency);
        delays_[i].Reserve(largestBlock);
    }
    if (weighted_.Count() < largestBlock) {
        weighted_.SetCount(largestBlock);
        power_.SetCount(largestBlock);
    }
    inputMean_ = 0.0;
    gain_ = 0.0;
    warmUp_ = static_cast<int>(sampleRate * 2.0);
}

void TwAGCProcessor::Measure(Side& side, const float* const* channels, int count, int channelCount,
                             bool delayed) {
    if (weighted_.Count() < count) {
        weighted_.SetCount(count);
        power_.SetCount(count);
    }
    float *weighted = weighted_.begin(), *power = power_.begin();
    VecZero_f32(power, count);
    for (int i = 0; i < channelCount; ++i) {
        const float* samples = channels[i];
        if (delayed) {
            delays_[i].Process(samples, weighted, count);
            samples = weighted;
        }
        ProcessSections(weighting_, 2, side.states[i], samples, weighted, count);
        VecAddProduct_f32(weighted, weighted, power, count);
    }
    FloatScaleInPlace(power, count, 1.0f / channelCount);
    FloatClampInPlace(power, count, 0.0f, 1e12f); // an infinite sum would never end
    side.power.AddBlock(power, count);
}

void TwAGCProcessor::MeasureInput(const float* const* inputs, int count, int channels) {
    Measure(input_, inputs, count, channels, true);
    inputMean_ = input_.power.Mean();
}

void TwAGCProcessor::ApplyOutputGain(float* const* outputs, int count, int channels) {
    Measure(output_, outputs, count, channels, false);
    const double mean = output_.power.Mean();
    double gain = mean < 1e-10 ? 1.0 : std::clamp(std::sqrt(inputMean_ / mean), 0.01, 100.0);
    if (warmUp_ > 0) {
        gain = std::min(gain, 1.0);
        warmUp_ -= count;
    }
    const double last = gain_, step = (gain - last) / count;
    for (int i = 0; i < channels; ++i)
        for (int k = 0; k < count; ++k) outputs[i][k] *= static_cast<float>(last + k * step);
    gain_ = gain;
}
