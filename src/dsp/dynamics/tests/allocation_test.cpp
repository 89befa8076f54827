#include "dsp/dynamics/follower.h"
#include "dsp/dynamics/side_chain.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

// Sanitizers bring their own allocator.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

namespace {
thread_local int allocations = 0;
}

extern "C" {
void* __libc_malloc(size_t);
void* __libc_calloc(size_t, size_t);
void* __libc_realloc(void*, size_t);
void* malloc(size_t size) { return ++allocations, __libc_malloc(size); }
void* calloc(size_t count, size_t size) { return ++allocations, __libc_calloc(count, size); }
void* realloc(void* block, size_t size) { return ++allocations, __libc_realloc(block, size); }
}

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

    ASSERT_GT(allocations, 0);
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

#endif
