#include "core/tests/allocations.h"
#include "dsp/generator/adsr.h"
#include "dsp/generator/signal_generator.h"

#include <cmath>
#include <memory>

namespace {

TEST(Automation, AllocatesNothing) {
    const auto generator = std::make_unique<TwSignalGenerator>();
    TwAudioSample sample;
    sample.Create(1, 44100, 30000, true);
    for (int i = 0; i < 30000; ++i) sample.GetChannel(0)[i] = std::sin(0.05f * i);
    generator->SetSample(std::move(sample));
    TwADSR adsr;
    adsr.Update();
    TwADSR::State state;
    TwADSR drawn;
    drawn.customShape = true;
    drawn.releaseEnvelope.points.Insert(1, std::make_unique<TwEnvelopePoint>());
    drawn.releaseEnvelope.points[1]->x = 0.5;
    drawn.Update();

    allocations = 0;
    for (int i = 0; i < 200; ++i) {
        const double amount = i % 10 * 0.1;
        for (double* value : {&generator->envelopeDepth, &generator->stepDepth, &generator->smoothness,
                              &generator->skew, &generator->fullSkew, &generator->halve, &generator->slope,
                              &generator->harmonicAmplitude[i % 7], &generator->postNoise})
            *value = amount;
        generator->transformEnabled = i & 4;
        generator->amplitudeTransformEnabled = i & 8;
        generator->mode = i / 50 % 2;
        generator->regenerateHarmonics = i % 3 == 0;
        generator->updatePending = true;
        generator->ApplyPendingUpdate();
        generator->GetValueAt(amount);

        adsr.delay = i & 1 ? amount : 0.0;
        adsr.hold = i & 2 ? amount : 0.0;
        adsr.sustain = i & 4 ? amount : 1.0;
        adsr.smoothing = i & 8 ? amount : 0.0;
        adsr.Update();
        adsr.Trigger(state, 0);
        adsr.Advance(state, 256);
        adsr.Release(state, amount);

        drawn.attack = drawn.release = amount;
        drawn.Update();
    }
    EXPECT_EQ(allocations, 0);
}

} // namespace
