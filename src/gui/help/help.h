#pragma once

#include "gui/core/content.h"
#include "gui/core/style.h"
#include "gui/core/window.h"

/// A text to read, with "Ok" below it.
class TwViewerWindow : public TwWindow {
public:
    /// The title is "Information" unless there is one.
    TwViewerWindow(TwWindow& owner, const TwString& name, TwContent content, const TwString& title = {});
};

/// Markup that tells what a control is for and how it is used; empty when nobody has said anything about it.
/// `control` becomes the one that the text is about.
TwString MakeHelpText(TwControl*& control);

/// Answers the user's questions in all windows of a style, as long as it lives: F1 explains what is under the
/// mouse, the question mark in a caption what lies below it. Whoever owns the style's first window owns this.
class TwHelp : public TwObject {
public:
    explicit TwHelp(TwStyle& style);
    ~TwHelp() override;

    /// Without any help nothing opens, or a window that says so.
    void Show(TwControl& control, bool sayNone);

private:
    TwStyle& style_;
    std::vector<std::unique_ptr<TwViewerWindow>> windows_; // each opened from the one before it
};
