#pragma once

#include "dsp/generator/signal_generator.h"
#include "editor/signal/signal_generator_editor.h"
#include "editor/signal/step_sequencer_editor.h"
#include "gui/system/task.h"

#include <functional>

class TwEnvelopeEditorControl;
class TwPanel;

/// What changes the shape of a signal generator besides its main settings. `OnNotify` tells of each change;
/// whoever opened the window updates the generator then. Whoever changes it elsewhere calls `Actualise`.
class TwSignalGeneratorEditorAdvanced : public EditorWindow {
public:
    TwSignalGeneratorEditorAdvanced(TwWindow& owner, TwSignalGenerator& generator);

    void Actualise();

    /// Called when the user has moved one of the values. `OnNotify` is posted by then, so what this posts is
    /// heard after it.
    std::function<void(TwSignalGeneratorEditor::Change change)> onChange;

private:
    /// A drawn curve that can be switched off.
    struct Transform {
        TwEnvelope TwSignalGeneratorSettings::*curve;
        bool TwSignalGeneratorSettings::*isEnabled;
        TwEnvelopeEditorControl* editor = nullptr;
        std::unique_ptr<EnvelopeSteps> steps = nullptr;
    };

    TwPanel* AddPanel(const TwString& name, const TwString& caption, const TwString& help);
    void AddHarmonics();
    void AddTransform(Transform& transform, const TwString& name, const TwString& caption,
                      const TwString& help);
    void AddValue(TwControlValue* value);
    void OnValueChanged(const TwOnNotifyParams& params);
    void OnTransformSwitched();
    void OnLoadSample();
    void OnCurveChanged(const TwOnNotifyParams& params);

    TwSignalGenerator& generator_;
    TwControl* panels_;
    TwPanel* customSample_;
    std::vector<TwControlValue*> values_;
    Transform transforms_[2] = {
        {&TwSignalGeneratorSettings::transform, &TwSignalGeneratorSettings::transformEnabled},
        {&TwSignalGeneratorSettings::amplitudeTransform,
         &TwSignalGeneratorSettings::amplitudeTransformEnabled}};
    TwTasks tasks_;
};
