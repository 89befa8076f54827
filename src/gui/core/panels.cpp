#include "gui/core/panels.h"

TwPanel::TwPanel(TwControl* parent, const TwString& name, bool framed) : TwControl(parent, name) {
    tabStop = false;
    passive = true;
    helpProvider = true;
    SetControlType(framed ? TwControlType::Panel : TwControlType::Empty);
    SetDefaultSize();
}

TwSpacer::TwSpacer(TwControl* parent, TwVector2DT<int> extent) : TwPanel(parent, {}, false) {
    minimalClientSize = extent;
    layoutRatio = {0, 0};
}
