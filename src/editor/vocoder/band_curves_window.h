#pragma once

#include "core/string_list.h"
#include "editor/parameters/form.h"
#include "effect/ombrel_effect.h"

class EditedParameters;
class EnvelopeSteps;
class TwButton;
class TwEnvelopeEditorControl;
class TwSelector;

/// The curves that vary the settings of the vocoder from band to band, one at a time.
class BandCurvesWindow : public EditorWindow {
public:
    BandCurvesWindow(TwWindow& owner, OmbrelAudioEffectPlugin& effect);
    ~BandCurvesWindow() override;

    void OnRefresh(const TwOnItemParams<uint32_t>& params);

private:
    void Enable(bool on);
    /// Shows the chosen curve.
    void Actualise();
    void OnEdited();
    void OnReset();

    OmbrelAudioEffectPlugin& effect_;
    FunctionLink selection_{[this] { return int(effect_.selectedCurve); },
                            [this](double index) {
                                effect_.selectedCurve = int(index);
                                Actualise();
                            }};
    FunctionLink enabled_{[this] { return bool(effect_.bands.curveEnabled[effect_.selectedCurve]); },
                          [this](double on) { Enable(on != 0); }};
    TwStringList names_; // of the curves
    int shownCurve_ = -1;
    TwSelector* selector_;
    TwButton* enable_;
    TwEnvelopeEditorControl* graph_;
    std::unique_ptr<EnvelopeSteps> steps_;
    EditedParameters* parameters_;
};
