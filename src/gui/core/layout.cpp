#include "gui/core/layout.h"

#include "gui/core/style.h"

#include <algorithm>

TwLayout::TwLayout(TwControl* owner) { owner->layouts_.emplace_back(this); }

TwLayout::~TwLayout() {
    while (!controls_.empty()) TwLayout::ReleaseControl(controls_.back());
}

void TwLayout::AddControl(TwControl* control) {
    if (control->placingLayout_) control->placingLayout_->ReleaseControl(control);
    control->placingLayout_ = this;
    control->placedByLayout_ = true;
    if (defaultBorder.x >= 0) control->layoutBorder.x = defaultBorder.x;
    if (defaultBorder.y >= 0) control->layoutBorder.y = defaultBorder.y;
    controls_.push_back(control);
}

void TwLayout::AppendControl(TwControl* control) {
    AddControl(control);
    control->layoutGap = 0;
}

void TwLayout::ReleaseControl(TwControl* control) {
    if (std::erase(controls_, control) == 0) return;
    control->placingLayout_ = nullptr;
    control->placedByLayout_ = false;
}
