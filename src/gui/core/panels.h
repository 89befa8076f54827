// Controls that only hold others.
#pragma once

#include "gui/core/control.h"

/// Groups what lies in it, with the frame and the caption that the style has for panels, or with nothing.
class TwPanel : public TwControl {
public:
    TwPanel(TwControl* parent, const TwString& name = {}, bool framed = true);
};

/// Holds children and layouts, and cannot be seen.
class TwContainer : public TwPanel {
public:
    TwContainer(TwControl* parent, const TwString& name = {}) : TwPanel(parent, name, false) {}
};

/// Takes room in a layout, `extent` in units of the style, and no share of what is left over.
class TwSpacer : public TwPanel {
public:
    TwSpacer(TwControl* parent, TwVector2DT<int> extent);
};
