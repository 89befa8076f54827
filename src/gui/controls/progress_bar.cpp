#include "gui/controls/progress_bar.h"

#include "gui/core/style.h"
#include "values/units.h"

TwProgressBar::TwProgressBar(TwControl* parent, const TwString& name, double minimum, double maximum)
    : TwControl(parent, name), minimum_(minimum), maximum_(maximum) {
    tabStop = false;
    passive = true;
    layoutRatio.y = 0;
    SetControlType(TwControlType::ProgressBar);
    SetDefaultSize();
}

void TwProgressBar::SetRange(double minimum, double maximum) {
    minimum_ = minimum;
    maximum_ = maximum;
    Invalidate();
}

double TwProgressBar::GetRatio(double value) const {
    return maximum_ == minimum_ ? 1 : (value - minimum_) / (maximum_ - minimum_);
}

void TwProgressBar::SetValue(double value) {
    if (value == value_) return;
    const double from = GetRatio(value_), to = GetRatio(value);
    value_ = value;
    if (RoundHalfUp(from * 100) != RoundHalfUp(to * 100)) return Invalidate(); // the text is another one
    const TwVector2DT<int> size = GetSize();
    const int start = int((size.x - 1) * std::min(from, to)), end = int((size.x - 1) * std::max(from, to));
    Invalidate({start, 0, end, size.y - 1});
}

void TwProgressBar::Paint(TwDrawer& drawer) {
    const double ratio = GetRatio(value_);
    GetStyle().DrawSlider(*this, drawer, 0, ratio);
    drawer.AlignedTextOut(
        drawer.GetStdFont(GetFont()), GetClientRect(), TwString::FromInt64(RoundHalfUp(ratio * 100)) + "%",
        TwTextCenter | TwTextMiddle | TwTextSingleLine, drawer.GetStdColor(TwStdColor::Text));
}
