#pragma once

#include "effect/ombrel_effect.h"
#include "gui/core/window.h"
#include "gui/presets/preset_bar.h"

class TwCheckGrid;

/// Which bands of the modulator drive which bands of the carrier: a column for each of the former, a row for
/// each of the latter. It shows as many bands as there are when it is made, up to a limit; those beyond keep
/// what they have.
class BandMatrixWindow : public TwWindow {
public:
    BandMatrixWindow(TwWindow& owner, OmbrelAudioEffectPlugin& effect);

private:
    void OnGridChanged(const TwOnNotifyParams&) { effect_.Update(); }
    bool LoadPreset(TwXMLItem& preset);
    void OnReset(const TwOnItemParams<TwCaptionButton*>&);

    OmbrelAudioEffectPlugin& effect_;
    int32_t currentPreset_ = 0;
    TwPresetManager presets_;
    TwPresetBar presetBar_;
    TwCheckGrid* grid_;
};
