#pragma once

#include "dsp/generator/signal_generator.h"
#include "editor/signal/setting_rows.h"
#include "gui/core/window.h"
#include "gui/graphs/audio_image_graph.h"
#include "gui/graphs/marker_graph.h"
#include "gui/system/task.h"

class TwGraphEditor;
class TwMultiLineEdit;
class TwPanel;

/// Makes the harmonics of a signal generator: by chance, from a sound, and by what changes them afterwards.
/// `OnNotify` tells of each change; whoever opened the window updates the generator then.
class TwSignalGeneratorEditorHarmonicsGenerator : public TwWindow {
public:
    TwSignalGeneratorEditorHarmonicsGenerator(TwWindow& owner, TwSignalGenerator& generator,
                                              TwValueControlKind kind);

    /// Loads the sample that the generator names but does not have. For an open window.
    void LoadMissingSample();
    /// After the generator has changed elsewhere.
    void Actualise();

private:
    template<size_t Count> TwPanel* AddPanel(const char* name, const char* caption, const char* help,
                                             TwValueControlKind kind,
                                             const SettingRow<TwSignalGeneratorSettings> (&rows)[Count]);
    void AddAnalyzer();
    TwGraphEditor* AddGraph(TwControl* parent, const char* name, const char* caption, const char* help);
    void DrawNewSeed();
    void ChooseFile();
    void ShowSample();
    void OnParameterChanged(const TwOnNotifyParams&);
    void OnPositionChanged(const TwOnNotifyParams&);

    TwSignalGenerator& generator_;
    TwPanel* analyzer_;
    std::vector<TwControlValue*> values_;
    double position_ = 0;
    TwMarkerGraph positionMark_;
    TwAudioImageGraph sample_, period_;
    TwGraphEditor *sampleGraph_, *periodGraph_;
    TwMultiLineEdit* log_;
    TwTasks tasks_;
};
