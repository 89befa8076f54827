#include "gui/graphs/envelope_editor.h"

#include "gui/controls/standard_buttons.h"
#include "gui/graphs/envelope_preview.h"
#include "values/units.h"

static TwAxis MakePercents(double first, double last) {
    const double length = last - first;
    const int step = length > 1 ? RoundHalfUp(length * 25) : 20; // or there would be no room for 0%
    return TwAxis::Percents(RoundHalfUp(first * 100), RoundHalfUp(last * 100), step);
}

TwEnvelopeEditorControl::TwEnvelopeEditorControl(TwControl* parent, const TwString& name,
                                                 const TwEnvelope* envelope, TwControl* captionOwner)
    : TwControl(parent, name),
      presets_("twenvelope",
               {.save =
                    [this](TwXMLItem& preset) {
                        TwEnvelope curve = GetEnvelope();
                        curve.StorePreset({true, &preset});
                    },
                .load =
                    [this](TwXMLItem& preset) {
                        graph.Edit([&](TwEnvelope& curve) { curve.StorePreset({false, &preset}); });
                        return true;
                    },
                .named = false,
                .fits = [this](const TwXMLItem& preset) { return HasSameRanges(preset, GetEnvelope()); }}),
      presetBar_(captionOwner ? *captionOwner : *this, presets_,
                 [this](const TwXMLItem& preset, const TwControl& list) {
                     return PictureContent(DrawEnvelopePreset(preset, GetEnvelope(), list));
                 }) {
    editor_ = new TwGraphEditor(this, "Graph");
    editor_->SetControlType(TwControlType::NoBackground);
    editor_->minimalClientSize = {300, 200};
    if (envelope) {
        editor_->axisX = MakePercents(envelope->minX, envelope->maxX);
        editor_->axisY = MakePercents(envelope->minY, envelope->maxY);
    }
    SetClientControl(editor_);
    SetEnvelope(envelope);
    graph.OnChanged.Connect<&TwEnvelopeEditorControl::Notify>(this);
    editor_->AddGraph(graph);
    SetDefaultSize();
}

void TwEnvelopeEditorControl::SetEnvelope(const TwEnvelope* envelope) {
    graph.SetEnvelope(envelope ? *envelope : TwEnvelope());
    editor_->rangeX = {GetEnvelope().minX, GetEnvelope().maxX};
    editor_->rangeY = {GetEnvelope().minY, GetEnvelope().maxY};
    SetEnabled(envelope != nullptr);
}

TwEnvelopeEditor::TwEnvelopeEditor(TwWindow& owner, const TwString& name, const TwString& title,
                                   const TwEnvelope& envelope)
    : TwWindow(owner, name, title), first_(envelope) {
    saveSubControlState = false;
    SetCaptionType(TwCaptionType::Normal);
    SetHelpText(Translate(
        "<name>Curve editor</name> lets you draw a curve of your own. Drag its points and lines, "
        "double-click to add or remove a point, or hold <control>Ctrl</control> and draw. A right-click on a "
        "line offers stairs, waves and more."));
    TwOkCancelButtonBar(this);
    control_ = new TwEnvelopeEditorControl(this, "graph", &envelope, this);
    control_->OnNotify.Connect<&TwEnvelopeEditor::Notify>(this);
    SetClientControl(control_);
}

void TwEnvelopeEditor::SetEnvelope(const TwEnvelope& envelope) {
    if (envelope != GetEnvelope()) first_ = envelope;
    control_->graph.SetEnvelope(envelope);
}

bool TwEnvelopeEditor::OnCloseRequest() {
    control_->graph.Edit([this](TwEnvelope& curve) { curve = first_; });
    return true;
}
