#pragma once

#include "core/event.h"
#include "gui/core/content.h"
#include "values/linked_value.h"

/// A button that somebody puts into the caption of a control. It is no control: the style shows one for it,
/// as far as it draws the caption.
///
/// What changes after the window is shown becomes visible with the control's next `Relayout`.
class TwCaptionButton : public TwEventTarget {
public:
    TwCaptionButton(const TwString& name, TwContent content) : content(std::move(content)), name_(name) {}

    /// A switch keeps its state in the file of the window under this name.
    const TwString& GetName() const { return name_; }

    TwEvent<TwOnItemParams<TwCaptionButton*>> OnClick;

    TwContent content;
    TwContent switchedContent; // in its place while it is on
    TwString helpText;
    TwVector2DT<int> minimalClientSize;
    TwLinkedValue<bool> state{false};
    bool switchable = false;
    bool staysOn = false; // no click switches it off
    bool visible = true;
    bool enabled = true;
    bool separated = false; // from the next button

private:
    const TwString name_;
};
