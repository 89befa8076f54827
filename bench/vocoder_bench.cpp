// How much of one core the vocoder takes in real time, for stereo at 48 kHz, and how much faster it is than
// the plain vocoder of the tests. Each figure is the best of many short runs, so other programs hardly
// matter.

#include "effect/vocoder/tests/plain_vocoder.h"

#include <chrono>
#include <cmath>
#include <cstdio>
#include <memory>
#include <vector>

namespace {

constexpr double SampleRate = 48000;
constexpr int Length = 2048;

struct Setup {
    int bandCount = 32, carrierOrder = 3, modulatorOrder = 2;
    int block = 512;
    float level = 0.3f;
    bool sweep = false; // the formant shift changes before every block
    VocoderMode mode = VocoderMode::Vocoder;
    bool mixed = false; // the band matrix is in use
};

/// Per cent of real time. `plan` and `process` are called for every block.
template<class Plan, class Process> double Measure(const Setup& setup, int runs, Plan plan, Process process) {
    VocoderParameters parameters;
    parameters.bandCount = setup.bandCount;
    parameters.carrierOrder = setup.carrierOrder;
    parameters.modulatorOrder = setup.modulatorOrder;
    parameters.mode = setup.mode;
    VocoderBands bands;
    if (setup.mixed)
        for (int b = 1; b < VocoderMaxBands; ++b) bands.matrix[b - 1][b] = 1;
    plan(bands, parameters);

    std::vector<float> carrier(Length), modulator(Length), left(Length), right(Length);
    uint32_t random = 1;
    for (int i = 0; i < Length; ++i) {
        random = random * 1664525 + 1013904223;
        carrier[i] = setup.level * static_cast<float>(2 * std::fmod(i * 110 / SampleRate, 1.0) - 1);
        modulator[i] = setup.level * static_cast<int32_t>(random) / 2147483648.0f;
    }
    double best = 1e9;
    for (int run = 0; run < runs; ++run) {
        const auto start = std::chrono::steady_clock::now();
        for (int first = 0, block = 0; first < Length; first += setup.block, ++block) {
            if (setup.sweep) {
                parameters.formantShift = 12 * std::sin(block * 0.1 + run);
                plan(bands, parameters);
            }
            const float* in[2 * VocoderMaxChannels] = {};
            in[0] = in[1] = &carrier[first];
            in[VocoderMaxChannels] = in[VocoderMaxChannels + 1] = &modulator[first];
            float* out[] = {&left[first], &right[first]};
            process(bands, parameters, in, out, std::min(setup.block, Length - first));
        }
        const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
        best = std::min(best, time.count());
    }
    return 100 * best / (Length / SampleRate);
}

double MeasureKernel(const VocoderVariant& variant, const Setup& setup) {
    auto plan = std::make_unique<VocoderPlan>();
    auto kernel = std::make_unique<VocoderKernel>(variant);
    kernel->SetFormat(2);
    return Measure(
        setup, 500, [&](auto& bands, auto& parameters) { PlanVocoder(*plan, bands, parameters, SampleRate); },
        [&](auto&... arguments) { kernel->Process(*plan, arguments...); });
}

double MeasurePlain(const Setup& setup) {
    PlainVocoder vocoder(2, SampleRate);
    return Measure(
        setup, 50, [&](auto& bands, auto& parameters) { vocoder.Plan(bands, parameters); },
        [&](auto&... arguments) { vocoder.Process(arguments...); });
}

} // namespace

int main() {
    const struct {
        const char* name;
        Setup setup;
    } setups[] = {
        {"32 bands, orders 3 and 2", {}},
        {"100 bands, orders 3 and 2", {100}},
        {"100 bands, orders 10 and 10", {100, 10, 10}},
    };
    double plain[std::size(setups)];
    std::printf("%-32s", "share of real time");
    for (size_t i = 0; i < std::size(setups); ++i) std::printf("%30s", setups[i].name);
    std::printf("\n%-32s", "plain");
    for (size_t i = 0; i < std::size(setups); ++i)
        std::printf("%28.2f %%", plain[i] = MeasurePlain(setups[i].setup));
    for (const VocoderVariant& variant : VocoderVariants) {
        if (!variant.isUsable) continue;
        std::printf("\n%-32s", variant.name);
        for (size_t i = 0; i < std::size(setups); ++i) {
            const double share = MeasureKernel(variant, setups[i].setup);
            std::printf("%11.2f %% (1/%4.1f of plain)", share, plain[i] / share);
        }
    }

    const Setup usual{100};
    const auto with = [&](auto change) {
        Setup setup = usual;
        change(setup);
        return setup;
    };
    const struct {
        const char* name;
        Setup setup, reference;
    } comparisons[] = {
        {"blocks of 32", with([](Setup& s) { s.block = 32; }), usual},
        {"blocks of 1", with([](Setup& s) { s.block = 1; }), usual},
        {"silence", with([](Setup& s) { s.level = 0; }), usual},
        {"formant sweep", with([](Setup& s) { s.sweep = true; }), usual},
        {"formant sweep, blocks of 32", with([](Setup& s) { s.sweep = true, s.block = 32; }),
         with([](Setup& s) { s.block = 32; })},
        {"band matrix", with([](Setup& s) { s.mixed = true; }), usual},
        {"dual mode", with([](Setup& s) { s.mode = VocoderMode::DualVocoder; }), usual},
    };
    std::printf("\n\n%-32s", "100 bands, times the usual cost");
    for (const VocoderVariant& variant : VocoderVariants)
        if (variant.isUsable) std::printf("%10s", variant.name);
    for (const auto& comparison : comparisons) {
        std::printf("\n%-32s", comparison.name);
        for (const VocoderVariant& variant : VocoderVariants)
            if (variant.isUsable)
                std::printf("%10.2f", MeasureKernel(variant, comparison.setup) /
                                          MeasureKernel(variant, comparison.reference));
    }
    std::printf("\n");
}
