#include "values/value.h"

#include "io/xml.h"

#include <algorithm>

void TwStorable::Save(TwXMLItem& item) const { item.SetAttribute(name, ToText()); }

void TwStorable::Load(const TwXMLItem& item) {
    if (const TwAttribute* attribute = item.FindAttribute(name))
        FromText(attribute->value);
    else
        SetDefault();
}

void TwValue::Load(const TwXMLItem& item) {
    TwStorable::Load(item);
    Clamp();
}

void TwValue::LoadDefinition(const TwXMLItem& item) { name = item.GetAttribute("id", name); }

bool TwValue::SetFromText(const TwString& text) {
    bool accepted = true;
    if (textCallback)
        textCallback(text);
    else
        accepted = ParseText(text);
    Clamp();
    return accepted;
}

TwSharedPtr<TwContentData> TwValue::ToContent(const TwString& text) {
    constexpr uint8_t centeredLine = 24;
    return TwContentData::FromText(text, centeredLine);
}

double TwValue::StepPosition(int index) const {
    const int count = GetStepCount();
    return count > 1 ? index / (count - 1.0) : 0.0;
}

TwString TwValue::FormatStep(int index) const { return FormatAt(StepPosition(index)); }

bool TwValue::SetStep(int index) { return SetNormalized(StepPosition(index)); }

bool TwValue::IncrementNormalized(int count) {
    return SetNormalized(std::clamp(GetNormalized() + count * 0.001, 0.0, 1.0));
}
