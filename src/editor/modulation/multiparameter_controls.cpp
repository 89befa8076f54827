#include "editor/modulation/multiparameter_controls.h"

#include "gui/controls/button.h"
#include "gui/values/value_control.h"
#include "plugin/automation.h"
#include "plugin/ui_link.h"
#include "values/number_kinds.h"

MultiParameterControls::MultiParameterControls(TwMultiParameter& parameter) : parameter_(parameter) {
    parameter.value.adapter->changed.Connect<&MultiParameterControls::Update>(this);
}

std::unique_ptr<TwValue> MultiParameterControls::CreateValue() {
    auto value = std::make_unique<TwValuePercents>(&link_);
    value->SetIncrements(0.001, 0.01);
    value->textCallback = [this](const TwString& text) {
        if (text.IsEmpty()) return parameter_.GetCurrentValueText();
        if (const std::optional<double> typed = parameter_.ValueFromText(text)) Move(*typed);
        return TwString();
    };
    return value;
}

void MultiParameterControls::SetValueControl(TwControlValue& control) {
    value_ = &control;
    timer_.emplace(control.GetGui(), [&control] { control.Actualise(); });
    control.onHold = [this](bool held) { parameter_.value.adapter->Hold(held); };
}

void MultiParameterControls::SetSwitch(TwButton& button) {
    switch_ = &button;
    button.OnClick.Connect<&MultiParameterControls::OnPressed>(this);
}

void MultiParameterControls::Move(double value) {
    parameter_.value.adapter->Touch([&] {
        parameter_.value.Set(value);
        parameter_.Apply();
    });
    parameter_.GetPlugin().ui.Refresh(TwUILink::MultiParameterControls); // the banks in its window
}

void MultiParameterControls::OnPressed() {
    parameter_.value.adapter->Touch([this] { parameter_.Press(); });
}

void MultiParameterControls::Update() {
    if (switch_) switch_->SetSwitched(parameter_.IsOn());
    if (!value_) return;
    static_cast<TwValuePercents&>(*value_->GetValue()).defaultValue = parameter_.value.defaultValue;
    value_->Actualise();
    constexpr int Period = 100;
    if (parameter_.valueMode == TwMultiParameter::ByFirstParameter)
        timer_->Start(Period);
    else
        timer_->Stop();
}
