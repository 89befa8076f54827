#include "gui/graphs/vector_editor.h"

#include "core/formatter.h"
#include "gui/core/style.h"
#include "gui/raster/shades.h"
#include "io/xml.h"

#include <cmath>

TwVector2DEditor::TwVector2DEditor(TwControl* parent, const TwString& name, TwVector2DT<double>* variable)
    : TwControl(parent, name), value_(variable ? variable : &own_) {
    layoutRatio = {0, 0};
    SetDefaultSize();
}

void TwVector2DEditor::SetVariable(TwVector2DT<double>* variable) {
    value_ = variable ? variable : &own_;
    SetValue(*value_);
    Invalidate();
}

void TwVector2DEditor::SetValue(TwVector2DT<double> value) {
    const double length = std::hypot(value.x, value.y);
    if (!std::isfinite(length)) return;
    if (length > 0) value = {value.x / length, value.y / length};
    if (value == *value_) return;
    *value_ = value;
    Invalidate();
}

TwVector2DT<int> TwVector2DEditor::GetContentMinimalSize() {
    return {GetStyle().ScaleX(64), GetStyle().ScaleY(64)};
}

TwVector2DT<int> TwVector2DEditor::GetCenter() const {
    const TwRect& area = GetClientRect();
    return {(area.left + area.right) / 2, (area.top + area.bottom) / 2};
}

void TwVector2DEditor::Paint(TwDrawer& drawer) {
    const TwRect& area = GetClientRect();
    const TwVector2DT<int> center = GetCenter();
    const int radius = std::min(area.GetWidth(), area.GetHeight()) / 2;
    const TwColor color = drawer.GetStdColor(TwStdColor::Shape), circle = Fade(color, 120);
    drawer.FillCircle(center, 3, circle);
    drawer.Circle(center, radius, circle);
    drawer.MoveTo(center);
    drawer.LineTo(
        {int(center.x + radius * value_->x), int(center.y + radius * (pointsUp ? -value_->y : value_->y))},
        color);
}

bool TwVector2DEditor::OnSystemEvent(const TwSystemEvent& event) {
    if (!IsPressed() || !(event.IsPress() || event.type == TwSystemEvent::MouseMove))
        return TwControl::OnSystemEvent(event);
    const TwVector2DT<int> point = ToControl(event), center = GetCenter();
    const double y = point.y - center.y;
    SetValue({double(point.x - center.x), pointsUp ? -y : y});
    PostNotify();
    return true;
}

bool TwVector2DEditor::SaveState(TwXMLItem& state) {
    TwControl::SaveState(state);
    state.SetAttribute("x", TwString::FromDouble(value_->x, 12));
    state.SetAttribute("y", TwString::FromDouble(value_->y, 12));
    return true;
}

void TwVector2DEditor::RestoreState(const TwXMLItem& state) {
    TwControl::RestoreState(state);
    const auto read = [&](const char* name, double value) {
        return TwNumberFormat::ParseDouble(
            state.GetAttribute(TwString::Literal(name), TwString::FromDouble(value, 12)));
    };
    SetValue({read("x", value_->x), read("y", value_->y)});
}
