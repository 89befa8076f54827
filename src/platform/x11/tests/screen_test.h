#pragma once

#include "desktop.h"

#include "gui/core/tests/test_window.h"
#include "platform/x11/x11_window_system.h"

/// An editor in the window of a host, on a real screen.
class ScreenTest : public TestWindow {
protected:
    ScreenTest() {
        const Gui::Door door(screen);
        EXPECT_TRUE(screen.Connect());
        editor = std::make_unique<TwWindow>(screen, style, TwString());
        editor->minimalClientSize = {300, 200};
        EXPECT_TRUE(editor->OpenInside(host.window));
    }
    ~ScreenTest() override {
        const Gui::Door door(screen);
        editor.reset();
    }
    int CountWindows() {
        return int(std::ranges::count_if(screen.GetWindows(), [](auto* window) { return window->IsOpen(); }));
    }

    User user;
    Host host;
    Gui screen{ConnectToX11};
    std::unique_ptr<TwWindow> editor;
};
