#pragma once

#include "dsp/equalizer/equalizer.h"
#include "editor/parameters/form.h"
#include "gui/system/task.h"

#include <array>

class TwButton;
class TwEqualizerEditor;
class TwPanel;

/// All that can be set for one band of an equalizer. Changes are heard at once.
class TwEqualizerBandWindow : public EditorWindow {
public:
    /// `editor` shows the equalizer and hears of the changes.
    TwEqualizerBandWindow(TwEqualizerEditor& editor, TwEqualizerProcessor& equalizer, int band);

    /// After the band has changed elsewhere.
    void Actualise();

private:
    static constexpr int TypeCount = BandPoint::MaxType + 1;

    bool HasSliders() const;
    void AddTypes();
    void AddGeneral();
    void AddHarmonics();
    TwPanel* AddPanel(const TwString& name, const TwString& caption, const TwString& help);
    void AddDocumentButton(const TwString& name, TwStdIcon icon, const TwString& help);
    TwControlValue* AddValue(TwPanel* panel, const TwString& name, const TwString& caption,
                             const TwString& help, std::unique_ptr<TwValue> value);
    template<class Change> void Edit(const Change& change);
    void OnChanged();
    void OnStyle() {
        shownOrder_ = -1;
        Actualise();
    }
    void OnInvertGain();
    void OnDocument(const TwOnItemParams<TwCaptionButton*>& params);
    void Copy();
    TwTask<> Paste();
    TwTask<> LoadOrSave(bool saves);
    void Use(BandPoint band);

    TwEqualizerEditor& editor_;
    TwEqualizerProcessor& equalizer_;
    const int index_;
    BandPoint& band_;
    std::array<TwButton*, TypeCount> types_;
    std::vector<TwControlValue*> values_;
    TwControlValue *gain_ = nullptr, *q_ = nullptr;
    TwSwitcher* order_ = nullptr;
    int shownOrder_ = -1;
    TwTasks tasks_;
};
