#include "editor/parameters/slider_room.h"

#include "gui/core/style.h"
#include "gui/core/styled_drawer.h"
#include "gui/values/value_control.h"

#include <algorithm>
#include <utility>

int MeasureWidth(const TwControl& control, const TwContentData& content) {
    constexpr int Unit = 1000;
    const int scaled = control.GetStyle().ScaleX(Unit);
    TwStyledDrawer drawer(control);
    return (GetNaturalSize(content, drawer).x * Unit + scaled - 1) / scaled; // none of it is lost
}

static void Widen(TwControlValue& slider, const TwContentData& content) {
    slider.valueWidth = std::max(slider.valueWidth, MeasureWidth(slider, content));
}

void MakeRoomForValue(TwControlValue& slider) {
    constexpr int LeastBar = 24;
    for (const double end : {0.0, 1.0}) Widen(slider, *slider.GetValue()->GetContentAt(end));
    slider.minimalClientSize.x = slider.valueWidth + LeastBar;
}

void MakeRoomForTexts(TwControlValue& slider, std::initializer_list<TwString> texts) {
    const int before = std::exchange(slider.valueWidth, 0);
    for (const TwString& text : texts) Widen(slider, *TextContent(text));
    if (slider.valueWidth != before) slider.Invalidate();
}

void AlignSliders(std::span<TwControlValue* const> sliders) {
    for (TwControlValue* const slider : sliders)
        for (const TwControlValue* const other : sliders)
            if (other->GetParent() == slider->GetParent())
                slider->valueWidth = std::max(slider->valueWidth, other->valueWidth);
}
