// The editor of the effect itself. The frame gives it a panel and knows nothing else of it.
#pragma once

#include "editor/frame/frame_editor.h"
#include "editor/frame/parameter_panel.h"
#include "effect/ombrel_effect.h"
#include "gui/graphs/bar_graph.h"

class TwMeterPanel;

/// What the vocoder shows below its parameters: the equalizer of its bands, the levels of its inputs, and
/// buttons for the windows with the matrix and the curves of the bands. It belongs to the panel that it is
/// added to.
class VocoderPanel : public TwEventTarget {
public:
    VocoderPanel(TwPluginParameters& panel, OmbrelAudioEffectPlugin& effect, TwFrameEditor& editor);

    /// For `TwFrameEditor::refresh`.
    void OnRefresh(const TwOnItemParams<uint32_t>& params);

private:
    void AddButtons(TwFrameEditor& editor);
    void AddEqualizer();
    void AddMeters();
    void Update();

    TwPluginParameters& panel_;
    OmbrelAudioEffectPlugin& effect_;
    TwBarGraph equalizer_;
    TwGraphEditor* equalizerEditor_ = nullptr;
    std::unique_ptr<TwWindow> matrix_, curves_;
    TwMeterPanel* meters_ = nullptr;
    uint32_t shownVersion_ = 0;
    GuiTimer timer_;
};
