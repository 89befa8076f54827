#pragma once

#include "core/string.h"

#include <vector>

class TwControl;

/// What there is to say about a control. Texts are markup with tags of their own, such as "control" around
/// keys and gestures; whoever shows them decides how these look.
struct TwHelpPage {
    TwString title, description; // of its kind
    std::vector<TwString> lines; // how that kind is used
    TwString info;               // what this very control is for

    /// Where the control has nothing to say, the page stays as it is. Lines add up.
    void Add(const TwControl& control);

    /// The page of a control, and of those around it that it leaves its help to. `control` becomes the
    /// outermost of them.
    static TwHelpPage Gather(TwControl*& control);
};
