#include "plugin/frame/modulator_presets.h"

#include "core/random.h"

namespace {

TwPresetManager ManageOne(TwLFO& modulator) {
    return {"TwModulator",
            {[&](TwXMLItem& preset) {
                 modulator.Store({true, &preset}, false);
             },
             [&](TwXMLItem& preset) {
                 return modulator.Store({false, &preset}, false), true;
             }},
            modulator.currentPresetIndex};
}

TwPresetTarget ManageAll(std::span<TwLFO> modulators) {
    return {[=](TwXMLItem& preset) {
                TwLFO::StoreAll({true, &preset}, modulators, false);
            },
            [=](TwXMLItem& preset) {
                // The old targets would keep what they have just been set to. Off, because blocks run on.
                for (TwLFO& modulator : modulators) modulator.DisableAndRestoreTargets();
                if (!TwLFO::StoreAll({false, &preset}, modulators, false))
                    throw TwException(Translate("Some settings are damaged."));
                return true;
            }};
}

} // namespace

TwModulatorPresets::TwModulatorPresets(std::span<TwLFO, Count> modulators)
    : one{ManageOne(modulators[0]), ManageOne(modulators[1]), ManageOne(modulators[2]),
          ManageOne(modulators[3])},
      all("TwModulators", ManageAll(modulators), currentIndex_), modulators_(modulators) {}

void TwModulatorPresets::Randomize(int index, const TwPresets& presets) {
    TwLFO& modulator = modulators_[index];
    const bool wasOn = modulator.Get(TwLFO::Parameter::Enabled) != 0;
    modulator.DisableAndRestoreTargets(); // or the old targets would keep what it has just set them to
    modulator.RandomizeTargets();
    one[index].Randomize(presets);
    modulator.RemoveInvalidTargets();
    modulator.SetEnabled(wasOn);
}

void TwModulatorPresets::RandomizeAll(const TwPresets& presets) {
    const int count = (SharedRandom().Next() >> 16) & 3;
    DisableAll();
    for (int i = 0; i < count; ++i) {
        Randomize(i, presets);
        modulators_[i].SetEnabled(true);
    }
}

void TwModulatorPresets::DisableAll() {
    for (TwLFO& modulator : modulators_) modulator.DisableAndRestoreTargets();
}
