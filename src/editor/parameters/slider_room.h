#pragma once

#include "core/string.h"

#include <initializer_list>
#include <span>

class TwContentData;
class TwControl;
class TwControlValue;

/// Of a content as the control shows it, before the style scales it.
int MeasureWidth(const TwControl& control, const TwContentData& content);
/// Leaves as much room beside the bar of a slider as its longest texts need, which are those of its ends.
void MakeRoomForValue(TwControlValue& slider);
/// The same when the texts change with something else, like the parameter that is chosen.
void MakeRoomForTexts(TwControlValue& slider, std::initializer_list<TwString> texts);
/// Lets the bars of those that have the same parent end at the same place.
void AlignSliders(std::span<TwControlValue* const> sliders);
