#include "gui/graphs/color_button.h"

#include "gui/core/style.h"
#include "gui/graphs/color_editor.h"
#include "io/xml.h"

TwString FormatColor(const TwColor& color) {
    const uint32_t number = uint32_t(color.red) << 24 | color.green << 16 | color.blue << 8 | color.alpha;
    return TwString::FromUInt64(number, 16, 8, u'0').ToUpper();
}

TwColorButton::TwColorButton(TwControl* parent, const TwString& name, const TwLinkedValue<TwColor>& color)
    : TwButton(parent, name, TextContent({})), color_(color) {
    SetDefaultSize();
}

void TwColorButton::SetColorLink(const TwLinkedValue<TwColor>& color) {
    if (color_.Assign(color)) Invalidate();
}

TwVector2DT<int> TwColorButton::GetContentMinimalSize() {
    return {GetStyle().ScaleX(32), GetStyle().ScaleY(16)};
}

void TwColorButton::Paint(TwDrawer& drawer) {
    TwRect area = GetClientRect();
    GetStyle().AdjustContentRect(*this, area);
    area = area.Grow(-4);
    const TwColor frame = drawer.GetStdColor(TwStdColor::Shape);
    drawer.Rectangle(area, frame);
    area = area.Grow(-1);
    TwColor color = GetColor();
    color.alpha = frame.alpha;
    drawer.FillRectangle(area, color);
}

bool TwColorButton::SaveState(TwXMLItem& state) {
    TwControl::SaveState(state);
    state.SetAttribute("color", FormatColor(GetColor()));
    return true;
}

void TwColorButton::RestoreState(const TwXMLItem& state) {
    TwControl::RestoreState(state);
    SetColorLink(TwColor::FromHexString(state.GetAttribute("color", FormatColor(GetColor()))));
}

TwColorSelectButton::~TwColorSelectButton() = default;

void TwColorSelectButton::Click(TwVector2DT<int> point) {
    const TwControlWatch watch(*this);
    TwColorButton::Click(point);
    if (!watch) return;
    window_ = std::make_unique<TwColorWindow>(GetWindow(), GetName() + "Editor", GetColor());
    window_->OnNotify.Connect<&TwColorSelectButton::OnColorChanged>(this);
    window_->ShowModal();
}

void TwColorSelectButton::OnColorChanged() {
    SetColorLink(window_->GetColor());
    Notify();
}
