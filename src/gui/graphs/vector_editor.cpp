#include "gui/graphs/vector_editor.h"

#include "gui/core/style.h"
#include "gui/raster/shades.h"
#include "io/xml.h"

#include <cmath>

using Vector = TwVector2DT<double>;

TwVector2DEditor::TwVector2DEditor(TwControl* parent, const TwString& name, const Value& value)
    : TwControl(parent, name), value_(value) {
    layoutRatio = {0, 0};
    SetDefaultSize();
}

void TwVector2DEditor::SetValue(Value value) {
    const auto [x, y] = value.Get();
    const double length = std::hypot(x, y);
    if (!std::isfinite(length)) return;
    if (length > 0) value.Set({x / length, y / length});
    if (value_.Assign(value)) Invalidate();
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
    const auto [x, y] = GetValue();
    drawer.LineTo({int(center.x + radius * x), int(center.y + radius * (pointsUp ? -y : y))}, color);
}

bool TwVector2DEditor::OnSystemEvent(const TwSystemEvent& event) {
    if (!IsPressed() || !(event.IsPress() || event.type == TwSystemEvent::MouseMove))
        return TwControl::OnSystemEvent(event);
    const TwVector2DT<int> point = ToControl(event), center = GetCenter();
    const double y = point.y - center.y;
    SetValue(Vector{double(point.x - center.x), pointsUp ? -y : y});
    PostNotify();
    return true;
}

bool TwVector2DEditor::SaveState(TwXMLItem& state) {
    TwControl::SaveState(state);
    state.SetAttribute("x", TwString::FromDouble(GetValue().x, 12));
    state.SetAttribute("y", TwString::FromDouble(GetValue().y, 12));
    return true;
}

void TwVector2DEditor::RestoreState(const TwXMLItem& state) {
    TwControl::RestoreState(state);
    const auto read = [&](const char* name, double value) {
        return TwNumberFormat::ParseDouble(
            state.GetAttribute(TwString::Literal(name), TwString::FromDouble(value, 12)));
    };
    SetValue(Vector{read("x", GetValue().x), read("y", GetValue().y)});
}
