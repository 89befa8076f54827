// What the modulators cost: four of them with three targets each, in pieces of 32 samples.
#include "plugin/modulation/modulator.h"
#include "plugin/parameter_creation.h"
#include "timing.h"

#include <cmath>
#include <cstdio>

int main() {
    constexpr double Rate = 44100.0, Seconds = 60.0;
    constexpr int Piece = 32, Targets = 3;

    TwAudioPlugin plugin;
    TwModulation modulation(plugin);
    TwLFO modulators[4]{{modulation, 0}, {modulation, 1}, {modulation, 2}, {modulation, 3}};
    TwPluginParameter gains[4 * Targets];
    for (TwPluginParameter& gain : gains) {
        gain.type = TwPluginParameter::Type::Float;
        CreateCustomParameterAdapter(plugin, gain, "Gain", 0);
    }
    for (TwLFO& modulator : modulators) modulator.CreateAdapters();
    plugin.UpdateParameterIndices();

    float samples[2][Piece];
    for (int i = 0; i < Piece; ++i) samples[0][i] = samples[1][i] = 0.5f * std::sin(0.2f * i);
    const float* inputs[TwAudioPlugin::MaxEntries];
    for (int i = 0; i < TwAudioPlugin::MaxEntries; ++i) inputs[i] = samples[i & 1];

    for (int mode = 0; mode < TwLFO::ModeCount; ++mode) {
        for (int i = 0; i < 4; ++i) {
            TwLFO& modulator = modulators[i];
            modulator.Reset();
            modulator.InitProcessing();
            modulator.mode = mode;
            modulator.parameters[TwLFO::Parameter::Enabled].value = true;
            for (int k = 0; k < Targets; ++k) {
                if (k > 0) modulator.InsertTarget(k, {});
                modulator.targets[k].enabled = true;
                modulator.targets[k].parameter = Targets * i + k;
            }
        }
        const double used = MeasureSeconds(int(Seconds * Rate / Piece), [&] {
            modulation.links.ResetGroups();
            for (TwLFO& modulator : modulators) modulator.ProcessBlock({}, inputs, Piece, 2);
        });
        std::printf("%-14s %6.3f %% of a core\n", TwLFO::ModeNames[mode], 100 * used * Rate / Piece);
    }
}
