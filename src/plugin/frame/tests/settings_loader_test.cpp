#include "plugin/frame/settings_loader.h"

#include <chrono>
#include <gtest/gtest.h>
#include <thread>

// Some hosts do not tell that they render to a file. It must not depend on how fast they do.
TEST(SettingsLoader, BlocksThatAreFarAheadWaitForWhatAnotherThreadLoads) {
    for (const bool isSlot : {false, true}) {
        std::atomic<bool> begins = false, done = false;
        TwSettingsLoader loader([&](const TwSettingsLoader::Request&) {
            begins = true;
            std::this_thread::sleep_for(std::chrono::milliseconds(60));
            done = true;
        });
        isSlot ? loader.RequestSlot(1) : loader.RequestSteps(1);
        std::thread other([&] { loader.LoadRequested(); });
        while (!begins) std::this_thread::yield();
        for (int i = 0; i < 100 && !done; ++i) loader.KeepUp(1.0);
        EXPECT_TRUE(done);
        other.join();
    }
}
