#include "gui/graphs/envelope_editor.h"

#include "gui/controls/standard_buttons.h"
#include "values/units.h"

namespace {

TwAxis MakePercents(double first, double last) {
    return TwAxis::Percents(RoundHalfUp(first * 100), RoundHalfUp(last * 100), 20);
}

} // namespace

TwEnvelopeEditorControl::TwEnvelopeEditorControl(TwControl* parent, const TwString& name,
                                                 const TwEnvelope* envelope)
    : TwControl(parent, name) {
    editor_ = new TwGraphEditor(this, "Graph");
    editor_->SetControlType(TwControlType::NoBackground);
    editor_->minimalClientSize = {300, 200};
    if (envelope) {
        editor_->axisX = MakePercents(envelope->minX, envelope->maxX);
        editor_->axisY = MakePercents(envelope->minY, envelope->maxY);
    }
    SetClientControl(editor_);
    SetEnvelope(envelope);
    graph.OnChanged.Connect<&TwEnvelopeEditorControl::OnGraphChanged>(this);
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
    const TwOkCancelButtonBar buttons(this);
    buttons.cancel->OnClick.Connect<&TwEnvelopeEditor::OnCancel>(this);
    control_ = new TwEnvelopeEditorControl(this, "graph", &envelope);
    control_->OnNotify.Connect<&TwEnvelopeEditor::OnControlChanged>(this);
    SetClientControl(control_);
}

void TwEnvelopeEditor::OnCancel(const TwOnClickParams&) {
    control_->SetEnvelope(&first_);
    Notify();
}
