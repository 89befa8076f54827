#include "core/date_time.h"

#include "core/exception.h"

#include <gtest/gtest.h>

namespace {

const TwDate may7{2013, 5, 7};

TEST(DateTime, SurvivesItsText) {
    const TwDateTime moment(may7, {14, 3, 9, 250'000});
    EXPECT_EQ(moment.ToText().ToUtf8(), "2013-05-07 14:03:09");
    EXPECT_TRUE(TwDateTime::Parse(moment.ToText()) == TwDateTime(may7, {14, 3, 9, 0}));
    EXPECT_EQ(moment.time.ToText(true).ToUtf8(), "14:03:09.250000");
    EXPECT_TRUE(TwTime::Parse(moment.time.ToText(true)) == moment.time);
    EXPECT_TRUE(TwTime::Parse("12:30:45.250") == (TwTime{12, 30, 45, 250}));
}

TEST(DateTime, ReadsAsMuchAsItFinds) {
    EXPECT_TRUE(TwDateTime::Parse("  2013-05-07   14:03 ") == TwDateTime(may7, {}));
    EXPECT_TRUE(TwDate::Parse("2013-5-7") == may7);
    EXPECT_TRUE(TwDate::Parse("2013") == (TwDate{2013, 1, 1}));
    EXPECT_TRUE(TwDate::Parse("none") == (TwDate{0, 1, 1}));
    EXPECT_THROW(TwDateTime::Parse("2013-05-07"), TwException);
    EXPECT_THROW(TwDateTime::Parse("  "), TwException);
}

TEST(Date, CountsDays) {
    EXPECT_EQ((TwDate{1, 1, 1}).GetDayNumber(), 0);
    EXPECT_EQ((TwDate{1970, 1, 1}).GetDayNumber(), 719'162);
    EXPECT_EQ((TwDate{2000, 3, 1}).GetDayNumber() - (TwDate{2000, 2, 28}).GetDayNumber(), 2);
    EXPECT_EQ((TwDate{1900, 3, 1}).GetDayNumber() - (TwDate{1900, 2, 28}).GetDayNumber(), 1);
    EXPECT_EQ(TwDateTime({1970, 1, 2}, {1, 1, 1, 0}).ToSeconds(), (719'163 * 24 + 1) * int64_t{3600} + 61);
}

TEST(Duration, ShowsTheLargestUnits) {
    const std::pair<int64_t, const char*> cases[] = {{90061, "1 days, 1 hours"},
                                                     {3599, "59 min, 59 sec"},
                                                     {7260, "2 hours, 1 min"},
                                                     {0, "0 min, 0 sec"},
                                                     {-61, "-1 min, -1 sec"}};
    for (const auto& [seconds, expected] : cases) EXPECT_EQ(FormatDuration(seconds).ToUtf8(), expected);
}

} // namespace
