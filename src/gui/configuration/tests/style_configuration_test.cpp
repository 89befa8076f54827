#include "gui/configuration/style_configuration.h"

#include "gui/controls/button.h"
#include "gui/core/tests/test_window.h"
#include "gui/graphs/color_button.h"
#include "module/module.h"
#include "platform/tests/test_folder.h"

#include <optional>

namespace {

class StyleConfiguration : public TestWindow {
protected:
    StyleConfiguration() {
        setenv("XDG_DATA_HOME", folder.path.c_str(), 1);
        module.emplace();
        gui.Connect();
        const Gui::Door door(gui);
        window.minimalClientSize = {300, 200};
        window.OpenInside(1);
        chooser.emplace(window, style);
        chooser->Show();
    }
    ~StyleConfiguration() override { unsetenv("XDG_DATA_HOME"); }

    void Click(const char* button) {
        const Gui::Door door(gui);
        Find<TwButton>(*chooser, button).Click();
    }
    /// Into the window in front.
    void Enter(const std::string& text) {
        for (const char letter : text) display.Type(char16_t(letter), display.GetWindowCount() - 1);
        gui.Pump();
        Press(TwKeyReturn);
    }
    void Press(uint32_t key) {
        for (const auto type : {TwSystemEvent::KeyDown, TwSystemEvent::KeyUp}) {
            TwSystemEvent event;
            event.type = type;
            event.key = key;
            display.Send(event, display.GetWindowCount() - 1);
        }
        gui.Pump();
    }
    void Choose(int index, TwColor color) {
        const Gui::Door door(gui);
        auto& button =
            Find<TwColorSelectButton>(*chooser, ("maincoloreditor" + std::to_string(index)).c_str());
        button.SetColorLink(color);
        button.Notify();
    }
    std::string GetFrontTitle() {
        return display.GetWindow(display.GetWindowCount() - 1).request.title.ToUtf8();
    }

    TestFolder folder, definitions;
    std::optional<TwModuleUser> module;
    std::optional<TwBaseStyleConfiguration> chooser;
};

TEST_F(StyleConfiguration, SavesAndLoadsDefinitionsUntilCancelTakesAllBack) {
    const TwColor before = style.GetMainColor(1);
    const TwColor blue{255, 0, 0, 255}, red{0, 0, 255, 255};
    Choose(1, blue);
    EXPECT_EQ(style.GetMainColor(1), blue);
    const std::string file = definitions / "blue";
    Click("savedef");
    Enter(file);
    Choose(1, red);
    EXPECT_EQ(style.GetMainColor(1), red);
    const auto load = [&] { // the only file of the folder, which the dialog remembers
        Click("loaddef");
        Press(TwKeyDown);
        Press(TwKeyReturn);
    };
    load();
    EXPECT_EQ(style.GetMainColor(1), blue);

    writeTestFile(file + ".twrf", readTestFile(file + ".twrf").substr(0, 5000));
    load();
    EXPECT_EQ(GetFrontTitle(), "Error");
    Press(TwKeyReturn);
    EXPECT_EQ(style.GetMainColor(1), blue);

    Click("cancel");
    EXPECT_EQ(style.GetMainColor(1), before);
}

} // namespace
