#include "core/tests/allocations.h"
#include "dsp/dynamics/follower.h"
#include "dsp/dynamics/side_chain.h"

#include <memory>
#include <vector>

namespace {

TEST(Dynamics, BlocksAndTheirSettingsAllocateNothing) {
    TwDynamicsProcessorFollower::TwAttackReleaseProcessor processor;
    TwDynamicsProcessorFollower follower;
    const auto filter = std::make_unique<TwSideChainFilter>();
    const auto states = std::make_unique<TwSideChainStates>();
    filter->settings.enabled = true;
    filter->settings.threePhaseFiltering = filter->settings.equalizerEnabled = true;
    filter->PrepareAnalysisFilters(48000);
    TwFollowerSettings settings;
    settings.sampleRate = 48000;
    processor.Configure(settings);
    follower.ApplySettings(processor);
    std::vector<float> block(2048, 0.5f);

    allocations = 0;
    for (int i = 0; i < 200; ++i) {
        settings.rmsLength = i % 5 * 0.01;
        settings.attackMode = settings.releaseMode = i % 8;
        settings.releaseTimeMode = i % 6;
        processor.Configure(settings);
        follower.ApplySettings(processor);
        filter->settings.minimumFrequency = 20 + 10 * i;
        filter->SetSampleRate(48000);
        filter->Process(*states, block.data(), block.data(), 1 + 10 * i);
        FollowerProcessBlock(processor, follower, block.data(), 1 + 10 * i);
    }
    EXPECT_EQ(allocations, 0);
}

} // namespace
