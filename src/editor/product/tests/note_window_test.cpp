#include "editor/product/note_window.h"

#include "core/thread.h"
#include "gui/core/tests/dialog_test.h"
#include "gui/edit/edit.h"
#include "io/tests/http_server.h"
#include "module/module.h"
#include "product/services/service_settings.h"
#include "product/tests/test_product.h"

namespace {

class Forms : public DialogTest {
protected:
    Forms() { OpenWindow(); }
    ~Forms() override { ServiceSettings() = {}; }

    bool WaitFor(const std::string& title) {
        for (int i = 0; i < 500 && GetTitle() != title; ++i) {
            TwThread::Sleep(10);
            gui.Pump();
        }
        return GetTitle() == title;
    }
    void Start(TwTask<> task) {
        const Gui::Door door(gui);
        tasks.Start(std::move(task));
    }

    OwnUserData user;
    TwModuleUser module;
    TestProduct plugin;
    TwTasks tasks;
};

TEST_F(Forms, SendThePresentSettingsWithoutTheNamesOfFolders) {
    HTTPServer server{{{HTTPServer::Reply("Busy")}, {HTTPServer::Reply("")}}};
    ServiceSettings().host = server.Address("");
    plugin.modulators[0].generator.mode = TwSignalGenerator::Harmonics;
    plugin.modulators[0].generator.sampleFilePath = "/home/ann/Samples/Voice.wav";
    plugin.Set("Volume", 0.25);
    const std::string before = SaveState(plugin);
    ASSERT_NE(before.find("/home/ann/Samples/Voice.wav"), std::string::npos);

    Start(SubmitPresetToMaker(window, plugin.presets));
    ASSERT_TRUE(WaitFor("Submit preset"));
    Type("Ann");
    Press(TwKeyTab);
    Type("ann@here");
    Press(TwKeyReturn);
    ASSERT_TRUE(WaitFor("Error"));
    Press(TwKeyReturn);
    ASSERT_TRUE(WaitFor("Submit preset")) << "nothing that was typed is lost";
    Press(TwKeyReturn);
    ASSERT_TRUE(WaitFor("Information"));
    Press(TwKeyReturn);
    EXPECT_EQ(GetFront(), 0);

    const std::string request = server.Requests().at(1);
    EXPECT_NE(request.find("email=ann%40here&text=TESTING%20PRESET%0AName%3A%20Ann%0AE%2Dmail"),
              std::string::npos);
    TwXMLItem digits;
    digits.text = TwString::FromUtf8(request.substr(request.find("&attachementhex=") + 16));
    TwMemoryStream sent;
    digits.ReadHexText(sent, false);
    const std::string document(reinterpret_cast<const char*>(sent.GetData()), size_t(sent.GetSize()));
    EXPECT_NE(document.find("SampleFilePath=\"Voice.wav\""), std::string::npos);
    EXPECT_EQ(document.find("/home"), std::string::npos);
    EXPECT_NE(document.find("name=\"TEST Ann\""), std::string::npos);
    EXPECT_EQ(SaveState(plugin), before);
}

TEST_F(Forms, SendNothingWhenTheUserLeavesThem) {
    HTTPServer server{{{HTTPServer::Reply("")}}};
    ServiceSettings().host = server.Address("");
    Start(SubmitPresetToMaker(window, plugin.presets));
    ASSERT_TRUE(WaitFor("Submit preset"));
    Press(TwKeyEscape);
    EXPECT_EQ(GetFront(), 0);
    EXPECT_TRUE(server.Requests().empty());
}

} // namespace
