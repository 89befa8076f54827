// Runs a test at each of the five processor levels.
#pragma once

#include "prims/processor.h"

#include <gtest/gtest.h>

class LevelTest : public testing::TestWithParam<int> {
    const int32_t levelBefore = PrimsCpuLevel;

protected:
    void SetUp() override {
        constexpr int codes[primsLevels] = {-1, 32, 33, 35, 70};
        if (GetParam() == 4 && !PrimsIsAvxUsable()) GTEST_SKIP() << "this processor has no AVX";
        ASSERT_EQ(PrimsSelectLevelByCode(codes[GetParam()]), PrimsOk);
        ASSERT_EQ(PrimsCpuLevel, GetParam());
    }
    void TearDown() override { PrimsCpuLevel = levelBefore; }
};

#define AT_ALL_LEVELS(Suite) INSTANTIATE_TEST_SUITE_P(Level, Suite, testing::Range(0, primsLevels))
