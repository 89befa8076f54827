#include "plugin/automation.h"

#include "core/exception.h"
#include "core/random.h"
#include "plugin/parameter_table.h"

#include <algorithm>
#include <cmath>

void TwAutomationAdapter::SetParameterIfChanged(int sub, double value, bool silent) {
    if (!(std::fabs(value - GetParameter(sub)) < 1e-50)) SetParameter(sub, value, silent);
}

std::optional<double> TwAutomationAdapter::ParseParameterValueName(int, const TwString& text) {
    return TwNumberFormat::FindDouble(text);
}

void TwAutomationAdapter::Randomize(double amount) {
    if (!IsRandomizable()) return;
    for (int i = 0; i < count; ++i) {
        double value = SharedRandom().Next01();
        if (amount < 1.0) value = std::clamp(GetParameter(i) + (value - 0.5) * 2 * amount, 0.0, 1.0);
        SetParameter(i, value, true);
    }
}

void TwAutomationAdapter::SendAutomation(int sub) {
    if (owner) SendAutomationValue(sub, owner->GetParameter(firstIndex + sub));
}

void TwAutomationAdapter::SendAutomationValue(int sub, double value) {
    if (!owner) return;
    try {
        owner->SendAutomation(firstIndex + sub, value);
    } catch (...) {
        SwallowException("TwAutomationAdapter::SendAutomationValue");
    }
}

void TwAutomationAdapter::SendAutomationValueWithChange(int sub, double value) {
    SendAutomationValue(sub, value > 1e-10 ? value - 1e-10 : value + 1e-10);
    SendAutomationValue(sub, value);
}

void TwAutomationAdapter::SendAllAutomation() {
    for (int i = 0; i < count; ++i) SendAutomation(i);
}

void TwAutomationAdapter::Hold(bool held, int sub) {
    isHeld_ = held;
    if (owner) owner->HoldParameter(firstIndex + sub, held);
}

void TwAutomationAdapter::BeginMove() {
    if (owner) owner->LearnParameter(firstIndex, owner->GetParameter(firstIndex));
}
