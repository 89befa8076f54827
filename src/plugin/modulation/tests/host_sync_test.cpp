#include "plugin/modulation/host_sync.h"

#include "io/store.h"

#include <gtest/gtest.h>

namespace {

TEST(HostSync, ANoteIsAsLongWithEitherChoice) {
    for (const bool hasShortNotes : {false, true}) {
        TwAudioPluginHostSync sync("2", hasShortNotes), other("", !hasShortNotes);
        EXPECT_EQ(sync.length.key, TwString("synclength__2"));
        const auto choose = [&](const char* name) {
            int index = 0;
            while (TwString::Literal(sync.length.items[index]) != TwString::Literal(name)) ++index;
            ASSERT_LT(index, sync.length.itemCount);
            sync.length.Set(index);
        };
        sync.enabled = true;
        choose("1 / 4");
        TwProcessingContext context;
        context.tempo = 120;
        const TwStoreDocument state(true, "Sync");
        sync.Store(state);
        other.Store({false, const_cast<TwXMLItem*>(&state.root)});
        for (const TwAudioPluginHostSync* each : {&sync, &other}) {
            double increment = 0, phase = 0;
            each->ComputeSync(context, 48000, increment, phase);
            EXPECT_DOUBLE_EQ(48000 * increment, 2) << "quarters a second";
        }
    }
}

} // namespace
