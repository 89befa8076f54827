#include "editor/parameters/slider_room.h"

#include "gui/core/style.h"
#include "gui/core/styled_drawer.h"
#include "gui/values/value_control.h"
#include "plugin/parameter_table.h"

#include <algorithm>
#include <utility>

int MeasureWidth(const TwControl& control, const TwContentData& content) {
    constexpr int Unit = 1000;
    const int scaled = control.GetStyle().ScaleX(Unit);
    TwStyledDrawer drawer(control);
    return (GetNaturalSize(content, drawer).x * Unit + scaled - 1) / scaled; // none of it is lost
}

int MeasureWidth(const TwControl& control, TwParameterTable& parameters, int index) {
    const auto measure = [&](double end) {
        return MeasureWidth(control, *TextContent(parameters.GetParameterValueNameFrom01(index, end)));
    };
    return std::max(measure(0), measure(1));
}

void MakeRoomForValue(TwControlValue& slider) {
    constexpr int LeastBar = 24;
    for (const double end : {0.0, 1.0})
        slider.valueWidth =
            std::max(slider.valueWidth, MeasureWidth(slider, *slider.GetValue()->GetContentAt(end)));
    slider.minimalClientSize.x = slider.valueWidth + LeastBar;
}

void MakeRoomForParameter(TwControlValue& slider, TwParameterTable& parameters, int index) {
    const int width = MeasureWidth(slider, parameters, index);
    if (std::exchange(slider.valueWidth, width) != width) slider.Relayout();
}

void AlignSliders(std::span<TwControlValue* const> sliders) {
    for (TwControlValue* const slider : sliders)
        for (const TwControlValue* const other : sliders)
            if (other->GetParent() == slider->GetParent())
                slider->valueWidth = std::max(slider->valueWidth, other->valueWidth);
}
