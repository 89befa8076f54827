// The buttons that dialogs end with.
#pragma once

#include "gui/controls/button.h"

enum class TwStandardButton { Ok, Cancel, Close, Yes, No, Process };

/// With its usual text and icon; all but "Process" end the window.
TwButton* CreateStandardButton(TwControl* parent, const TwString& name, TwStandardButton kind);

/// Puts "Ok" at the bottom of a window, pressed by Enter from everywhere, and "Cancel" if it is wanted, which
/// does what Escape does.
struct TwOkCancelButtonBar {
    explicit TwOkCancelButtonBar(TwWindow* window, bool withCancel = true);

    TwButton* ok;
};

/// Puts "Close" there.
struct TwCloseButtonBar {
    explicit TwCloseButtonBar(TwWindow* window);

    TwButton* close;
};
