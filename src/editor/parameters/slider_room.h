#pragma once

#include <span>

class TwContentData;
class TwControl;
class TwControlValue;
class TwParameterTable;

/// Of a content as the control shows it, before the style scales it.
int MeasureWidth(const TwControl& control, const TwContentData& content);
/// Of the longest texts of a parameter, which are those of its ends.
int MeasureWidth(const TwControl& control, TwParameterTable& parameters, int index);
/// Leaves as much room beside the bar of a slider as its own longest texts need.
void MakeRoomForValue(TwControlValue& slider);
/// The same for the texts of a parameter, when another one may be chosen.
void MakeRoomForParameter(TwControlValue& slider, TwParameterTable& parameters, int index);
/// Lets the bars of those that have the same parent end at the same place.
void AlignSliders(std::span<TwControlValue* const> sliders);
