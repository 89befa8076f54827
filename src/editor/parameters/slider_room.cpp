#include "editor/parameters/slider_room.h"

#include "plugin/parameter_table.h"

#include <algorithm>
#include <utility>

int MeasureWidth(const TwControl& control, TwParameterTable& parameters, int index) {
    const auto measure = [&](double end) {
        return MeasureWidth(control, *TextContent(parameters.GetParameterValueNameFrom01(index, end)));
    };
    return std::max(measure(0), measure(1));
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
