#include "tone_editor.h"

#include "editor/frame/parameter_panel.h"
#include "editor/signal/equalizer_editor.h"
#include "gui/core/side_layout.h"
#include "gui/graphs/peak_meter.h"
#include "gui/pictures/built_in_style.h"
#include "io/memory_stream.h"
#include "plugin/frame/preferences.h"

namespace {

/// The frame measures while there is somebody who looks at it.
class Meters final : public TwMeterPanel {
public:
    Meters(TwControl* parent, TwFrame::Meters& meters) : TwMeterPanel(parent, "Meters"), meters_(meters) {
        AddAxis(TwAxis::Volume(0));
        AddMeter("In", meters.input);
        AddMeter("Out", meters.output);
        AddMeter("GR", meters.gainReduction, TwPeakMeter::Kind::GainReduction);
        meters.shown = true;
    }
    ~Meters() override { meters_.shown = false; }

private:
    TwFrame::Meters& meters_;
};

} // namespace

ToneEditor::ToneEditor(TwFrame& frame, Gui::Connector connector)
    : TwFrameEditor(frame, std::move(connector)), effect_(static_cast<ToneEffect&>(frame.effect)) {
    TwMemoryStream file;
    file.AttachExternal(GetBuiltInStyle().data(), int(GetBuiltInStyle().size()));
    style_.LoadDefinitionFromStream(file, "Silver");
    style_.LoadDefinition();
}

ToneEditor::~ToneEditor() { DeleteWindow(); }

void ToneEditor::SetScale(double scale) {
    const Gui::Door door(gui_);
    style_.SetHostScale(scale);
}

void ToneEditor::CreateContents(TwWindow& window) {
    TwFrameEditor::CreateContents(window);
    TwPluginParameters& panel = *GetParameters();
    stages_ = new TwContainer(&panel, "Stages");
    (new TwLayoutTop(&panel))->AppendControl(stages_);
    ShowStages();
    auto* const meters = new Meters(&panel, frame_.meters);
    meters->layoutBorder.y = 4;
    (new TwLayoutRight(&panel))->AppendControl(meters);
    equalizer_ = new TwEqualizerEditor(&panel, effect_.equalizer);
    equalizer_->minimalClientSize.y = 100;
    equalizer_->onBandChanged = [this](int band) { effect_.equalizerAdapter.SendChanges(band); };
    panel.SetClientControl(equalizer_);
    effect_.equalizerAdapter.changed.Connect<&ToneEditor::OnEqualizerChanged>(this);
    refresh.Connect<&ToneEditor::OnRefresh>(this);
}

void ToneEditor::ShowStages() {
    stages_->DeleteChildren();
    auto* const shown = new TwPluginParameters(stages_, "StageParameters", effect_,
                                               TwPreferences::GetEditorMode(frame_.defaultEditorMode),
                                               TwPluginParameters::Part::Temporary);
    (new TwLayoutTop(stages_))->AppendControl(shown);
    stages_->GetWindow().InvalidateMinimalSize();
}

void ToneEditor::OnRefresh(const TwOnItemParams<uint32_t>& params) {
    if (params.item & TwUILink::TemporaryParameters) ShowStages();
    if (params.item & TwUILink::Layout) equalizer_->Actualise();
}

void ToneEditor::OnEqualizerChanged(const TwOnNotifyParams&) { equalizer_->Actualise(); }
