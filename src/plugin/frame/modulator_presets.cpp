#include "plugin/frame/modulator_presets.h"

#include "core/random.h"

namespace {

/// Reading takes longer than a short block, which goes on with the settings before.
struct Loading {
    explicit Loading(TwModulation& modulation)
        : settings(modulation.settingsLock), blocks(modulation.plugin) {}
    TwLockGuard settings;
    TwAudioPlugin::Replacement blocks;
};

TwPresetManager ManageOne(TwModulation& modulation, TwLFO& modulator) {
    return {"TwModulator",
            {[&](TwXMLItem& preset) {
                 const TwLockGuard settings(modulation.settingsLock);
                 modulator.Store({true, &preset}, false);
             },
             [&](TwXMLItem& preset) {
                 const Loading loading(modulation);
                 modulator.Store({false, &preset}, false);
                 return true;
             }},
            modulator.currentPresetIndex};
}

TwPresetTarget ManageAll(TwModulation& modulation, std::span<TwLFO> modulators) {
    return {[=, &modulation](TwXMLItem& preset) {
                const TwLockGuard settings(modulation.settingsLock);
                TwLFO::StoreAll({true, &preset}, modulators, false);
            },
            [=, &modulation](TwXMLItem& preset) {
                const Loading loading(modulation);
                // The old targets would keep what they have just been set to.
                for (TwLFO& modulator : modulators) modulator.DisableAndRestoreTargets();
                if (!TwLFO::StoreAll({false, &preset}, modulators, false))
                    throw TwException(Translate("Some settings are damaged."));
                return true;
            }};
}

} // namespace

TwModulatorPresets::TwModulatorPresets(TwModulation& modulation, std::span<TwLFO, Count> modulators)
    : one{ManageOne(modulation, modulators[0]), ManageOne(modulation, modulators[1]),
          ManageOne(modulation, modulators[2]), ManageOne(modulation, modulators[3])},
      all("TwModulators", ManageAll(modulation, modulators), currentIndex_), modulators_(modulators) {}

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

void TwModulatorPresets::RandomizeEnabled(const TwPresets& presets) {
    for (int i = 0; i < Count; ++i)
        if (modulators_[i].Get(TwLFO::Parameter::Enabled) != 0) Randomize(i, presets);
}

void TwModulatorPresets::DisableAll() {
    for (TwLFO& modulator : modulators_) modulator.DisableAndRestoreTargets();
}
