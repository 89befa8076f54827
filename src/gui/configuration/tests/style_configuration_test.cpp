#include "gui/configuration/style_configuration.h"

#include "gui/controls/button.h"
#include "gui/core/tests/dialog_test.h"
#include "gui/graphs/color_button.h"
#include "module/module.h"
#include "platform/tests/test_folder.h"

#include <optional>

namespace {

class StyleConfiguration : public DialogTest {
protected:
    StyleConfiguration() {
        OpenWindow();
        const Gui::Door door(gui);
        chooser.emplace(window, style);
        chooser->Show();
    }

    void Click(const char* button) {
        const Gui::Door door(gui);
        Find<TwButton>(*chooser, button).Click();
    }
    void Choose(int index, TwColor color) {
        const Gui::Door door(gui);
        auto& button =
            Find<TwColorSelectButton>(*chooser, ("maincoloreditor" + std::to_string(index)).c_str());
        button.SetColorLink(color);
        button.Notify();
    }

    OwnUserData user;
    TestFolder definitions;
    TwModuleUser module;
    std::optional<TwBaseStyleConfiguration> chooser;
};

TEST_F(StyleConfiguration, SavesAndLoadsDefinitionsUntilCancelTakesAllBack) {
    const TwColor before = style.GetMainColor(1);
    const TwColor blue{255, 0, 0, 255}, red{0, 0, 255, 255};
    Choose(1, blue);
    EXPECT_EQ(style.GetMainColor(1), blue);
    const std::string file = definitions / "blue";
    Click("savedef");
    Type(file);
    Press(TwKeyReturn);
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
    EXPECT_EQ(GetTitle(), "Error");
    Press(TwKeyReturn);
    EXPECT_EQ(style.GetMainColor(1), blue);

    Click("cancel");
    EXPECT_EQ(style.GetMainColor(1), before);
}

} // namespace
