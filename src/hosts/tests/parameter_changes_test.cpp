#include "hosts/common/parameter_changes.h"

#include <gtest/gtest.h>

#include <utility>
#include <vector>

/// One parameter can move another, so whichever was set last must come last.
TEST(ParameterChanges, ComeInTheOrderOfTheirLatestValues) {
    using Values = std::vector<std::pair<int, double>>;
    const struct {
        Values set, applied;
    } cases[] = {
        {{{0, 0.3}, {1, 0.1}}, {{0, 0.3}, {1, 0.1}}},
        {{{0, 0.3}, {1, 0.1}, {0, 0.5}}, {{1, 0.1}, {0, 0.5}}},
        {{{0, 0.3}, {1, 0.1}, {0, 0.3}}, {{0, 0.3}, {1, 0.1}}}, // some hosts repeat what has not changed
    };
    for (const auto& [set, applied] : cases) {
        TwParameterChanges changes(2);
        for (const auto& [index, value] : set) changes.Add(index, value);
        Values heard;
        changes.Apply([&](int index, double value) { heard.emplace_back(index, value); });
        EXPECT_EQ(heard, applied);
    }
}
