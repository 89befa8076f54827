#include "plugin/parameter_adapter.h"

using Record = TwPluginParameter;

TwParameterAdapter::TwParameterAdapter(TwPluginParameter& record)
    : record(record), name(record.name), qualifier(JoinWithDash(record.nameQualifier, record.nameDetail)) {
    tag = record.tag;
    record.adapter = this;
    record.interpolating = false; // it may be a copy of one that was on its way
}

void TwParameterAdapter::SetParameter(int, double value, bool silent) {
    record.Set(record.FromNormalized(value));
    OnChange(silent);
}

TwString TwParameterAdapter::GetParameterFullName(int) {
    return JoinWithDash(JoinWithDash(section, qualifier), group);
}

TwString TwParameterAdapter::GetParameterValueNameFrom01(int, double value) {
    // Hosts know switches as on from the first step.
    return record.ValueText(record.type == Record::Type::Bool ? value : record.FromNormalized(value));
}

int TwParameterAdapter::GetParameterType(int) {
    switch (record.type) {
    case Record::Type::Int: return Int;
    case Record::Type::Enum: return Enum;
    case Record::Type::Bool:
    case Record::Type::Group: return Switch;
    default: return Float;
    }
}

bool TwParameterAdapter::IsParameterInterpolated(int) {
    return record.interpolated && (record.type == Record::Type::Float || record.type == Record::Type::Int);
}

void TwParameterAdapter::SetRampValue(int, double value) {
    record.secondValue = record.FromNormalized(value);
    record.interpolating = true;
    Replan();
}

void TwParameterAdapter::FinishRamp(int, double) {
    record.interpolating = false;
    Replan();
}

void TwParameterAdapter::OnChange(bool silent) {
    if (!silent) editorOutdated = true;
    if (changeCallback) changeCallback(silent);
}

void TwEffectParameterAdapter::OnChange(bool silent) {
    if (silent) return;
    effect_.ParameterChanged(index_);
    Replan();
    editorOutdated = true;
}

void TwEffectParameterAdapter::Replan() {
    if (record.replans) effect_.info.updatePending = true;
}
