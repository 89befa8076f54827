#include "tone_editor.h"

#include "editor/frame/parameter_panel.h"
#include "editor/parameters/edited_parameters.h"
#include "editor/parameters/form.h"
#include "editor/signal/equalizer_editor.h"
#include "gui/controls/button.h"
#include "gui/controls/check_box.h"
#include "gui/core/grid_layout.h"
#include "gui/core/side_layout.h"
#include "gui/graphs/peak_meter.h"
#include "gui/pictures/built_in_style.h"
#include "io/memory_stream.h"

ToneEditor::ToneEditor(TwFrame& frame, Gui::Connector connector)
    : TwFrameEditor(frame, std::move(connector)), effect_(static_cast<ToneEffect&>(frame.effect)) {
    TwMemoryStream file(GetBuiltInStyle().data(), int(GetBuiltInStyle().size()));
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
    meters_ = new TwMeterPanel(&panel, "Meters", &frame_.meters.shown);
    meters_->AddAxis(TwAxis::Volume(0));
    meters_->AddMeter("In", frame_.meters.input);
    meters_->AddMeter("Out", frame_.meters.output);
    meters_->AddMeter("GR", frame_.meters.gainReduction, TwPeakMeter::Kind::GainReduction);
    meters_->layoutBorder.y = 4;
    (new TwLayoutRight(&panel))->AppendControl(meters_);

    equalizer_ = new TwEqualizerEditor(&panel, effect_.equalizer);
    equalizer_->minimalClientSize.y = 100;
    bands_ =
        new EditedParameters(*equalizer_, {&effect_.equalizerAdapter}, [this] { equalizer_->Actualise(); });
    refresh.Connect<&ToneEditor::OnRefresh>(this);
    AddBands(panel);
    panel.SetClientControl(equalizer_);
}

/// Below the graph, a column for each band.
void ToneEditor::AddBands(TwControl& panel) {
    using Value = TwEqualizerEditor::BandValue;
    using Use = TwEqualizerEditor::BandUse;
    auto* const bands = new TwContainer(&panel, "Bands");
    (new TwLayoutBottom(&panel))->AppendControl(bands);
    auto* const grid = new TwLayoutGrid(bands, TwEqualizerSettings::BandCount);
    const auto addRow = [&](const auto& create, Use use) {
        for (int band = 0; band < TwEqualizerSettings::BandCount; ++band) {
            TwControl* const control = create(band);
            grid->AppendControl(control);
            equalizer_->BindControl(band, *control, use);
        }
    };
    const auto addValues = [&](const char* name, Value kind, Use use) {
        const auto create = [&](int band) {
            return new TwValueButton(bands, TwString::Literal(name) + TwString::FromInt32(band + 1),
                                     equalizer_->CreateBandValue(band, kind, *bands));
        };
        addRow(create, use);
    };
    const auto createSwitch = [&](int band) {
        const TwString number = TwString::FromInt32(band + 1);
        return new TwCheckBox(
            bands, "Band" + number, TextContent("Band " + number),
            LinkGuardedAs<int32_t>(*bands, effect_.equalizer.bands[band].enabled, effect_.equalizer.lock));
    };
    const auto createPicture = [&](int band) {
        auto* const button = new TwButton(bands, "Type" + TwString::FromInt32(band + 1), TwContent::Create());
        button->onClick = [this, band] { equalizer_->OpenBandWindow(band); };
        return button;
    };
    addRow(createSwitch, Use::Switch);
    addRow(createPicture, Use::Picture);
    addValues("Frequency", Value::Frequency, Use::Any);
    addValues("Gain", Value::Gain, Use::Gain);
    addValues("Q", Value::Width, Use::Width);
}

void ToneEditor::OnRefresh(const TwOnItemParams<uint32_t>& params) {
    if (params.item & TwUILink::Processing) meters_->SetChannels(frame_.GetChannelCount(), 2);
    if (!(params.item & TwUILink::Settings)) return;
    bands_->MarkKnown();
    equalizer_->Actualise();
}
