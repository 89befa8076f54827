#pragma once

#include "gui/core/tests/test_window.h"

/// For windows that open others: the user is in the one in front.
class DialogTest : public TestWindow {
protected:
    void OpenWindow() {
        gui.Connect();
        window.minimalClientSize = {300, 200};
        const Gui::Door door(gui);
        window.OpenInside(1);
    }
    void Press(uint32_t key) {
        TwSystemEvent event;
        event.key = key;
        for (const auto type : {TwSystemEvent::KeyDown, TwSystemEvent::KeyUp}) {
            event.type = type;
            display.Send(event, GetFront());
        }
        gui.Pump();
    }
    void Type(const std::string& text) {
        for (const char letter : text) display.Type(char16_t(letter), GetFront());
        gui.Pump();
    }
    std::string GetTitle() { return display.GetWindow(GetFront()).request.title.ToUtf8(); }
    int GetFront() const { return display.GetWindowCount() - 1; }
};
