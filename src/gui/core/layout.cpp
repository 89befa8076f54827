#include "gui/core/layout.h"

#include "gui/core/style.h"
#include "io/xml.h"

#include <algorithm>

void TwLayoutNeeds::TakeStrip(int axis, int thickness) {
    int& taken = axis ? strip.y : strip.x;
    int& left = axis ? inner.y : inner.x;
    taken += thickness;
    left = std::max(left - thickness, 0);
}

TwLayout::TwLayout(TwControl* owner) {
    if (owner) owner->layouts_.emplace_back(this);
}

TwLayout::~TwLayout() {
    while (!controls_.empty()) TwLayout::ReleaseControl(controls_.back());
}

void TwLayout::AddControl(TwControl* control) {
    if (control->placingLayout_) control->placingLayout_->ReleaseControl(control);
    control->placingLayout_ = this;
    if (defaultBorder.x >= 0) control->layoutBorder.x = defaultBorder.x;
    if (defaultBorder.y >= 0) control->layoutBorder.y = defaultBorder.y;
    controls_.push_back(control);
}

void TwLayout::AppendControl(TwControl* control) {
    AddControl(control);
    control->layoutGap = 0;
}

void TwLayout::ReleaseControl(TwControl* control) {
    if (std::erase(controls_, control) == 0) return;
    control->placingLayout_ = nullptr;
}

int TwLayout::ReadNumber(const TwXMLItem& element, const char* name, int value) {
    constexpr int Most = TwBitmap::MaxSide; // as large as windows get
    return std::clamp(element.GetIntAttribute(TwString::Literal(name), value), -Most, Most);
}

void TwLayout::LoadFromXml(const TwXMLItem& element) {
    layoutSpace = ReadNumber(element, "layoutspace", layoutSpace);
    defaultBorder.x = ReadNumber(element, "deflayoutborderx", defaultBorder.x);
    defaultBorder.y = ReadNumber(element, "deflayoutbordery", defaultBorder.y);
}

int TwLayout::GetSpacing() const {
    if (controls_.empty()) return 0;
    return controls_.front()->GetStyle().GetMetric(TwStyleMetric::LayoutSpace) + layoutSpace;
}

int TwLayout::Measured(const TwControl& control, int axis, Measure measure) {
    const int border = 2 * Along(control.layoutBorder, axis);
    const int minimal = Along(control.minimalSize, axis), current = Along(control.GetSize(), axis);
    if (measure == Measure::Current) return (control.plastic ? minimal : current) + border;
    if (axis == 1 && control.IsCollapsed()) return 0;
    const bool keepsSize = Along(control.layoutRatio, axis) == 0 && !control.plastic;
    return (keepsSize ? std::max(minimal, current) : minimal) + border;
}

uint8_t TwLayout::GetPlasticity() const {
    uint8_t plasticity = 0;
    for (TwControl* control : controls_) {
        if (!control->IsVisible()) continue;
        const uint8_t own = control->GetPlasticity();
        if (control->layoutRatio.x > 0) plasticity |= own & 1;
        if (control->layoutRatio.y > 0) plasticity |= own & 2;
    }
    return plasticity;
}

void TwLayout::PlaceControl(TwControl& control, const TwRect& cell) {
    TwRect place = cell;
    for (const int axis : {0, 1}) {
        const int first = First(place, axis), last = Last(place, axis);
        const int border = Along(control.layoutBorder, axis);
        const int alignment = control.alignment >> 2 * axis;
        int length = Along(control.GetSize(), axis);
        int& position = Along(control.position, axis);
        if (Along(control.layoutRatio, axis) != 0 || control.plastic) {
            position = first + border;
            length = last - first + 1 - 2 * border;
        } else if (alignment & 1) {
            position = first + border;
        } else if (alignment & 2) {
            position = last - border - length;
        } else {
            position = first + (last - first - length + 1) / 2;
        }
        if (axis == 0 || !control.IsCollapsed()) SetLength(control, axis, length);
    }
}
