#pragma once

#include "effect/ombrel_effect.h"
#include "gui/core/window.h"
#include "plugin/ui_link.h"

class EditedParameters;
class EnvelopeSteps;
class TwButton;
class TwEnvelopeEditorControl;
class TwSelector;

/// The curves that vary the settings of the vocoder from band to band, one at a time.
class BandCurvesWindow : public TwWindow {
public:
    BandCurvesWindow(TwWindow& owner, OmbrelAudioEffectPlugin& effect);
    ~BandCurvesWindow() override;

    void OnRefresh(const TwOnItemParams<uint32_t>& params) {
        if (params.item & TwUILink::Layout) Actualise();
    }

private:
    /// The chosen one, as a control has it.
    struct Selection {
        explicit operator int32_t() const { return window.effect_.selectedCurve; }
        Selection& operator=(int32_t index) {
            window.Select(index);
            return *this;
        }
        BandCurvesWindow& window;
    };
    struct Enabled {
        explicit operator bool() const {
            return window.effect_.bands.curveEnabled[window.effect_.selectedCurve];
        }
        Enabled& operator=(bool on) {
            window.Enable(on);
            return *this;
        }
        BandCurvesWindow& window;
    };

    void Select(int index);
    void Enable(bool on);
    /// Shows the chosen curve.
    void Actualise();
    void Store(const TwEnvelope& curve);
    void OnEdited();
    void OnReset();

    OmbrelAudioEffectPlugin& effect_;
    Selection selection_{*this};
    Enabled enabled_{*this};
    int shownCurve_ = -1;
    uint32_t shownLoad_ = 0;
    TwSelector* selector_;
    TwButton* enable_;
    TwEnvelopeEditorControl* graph_;
    std::unique_ptr<EnvelopeSteps> steps_;
    EditedParameters* parameters_;
};
