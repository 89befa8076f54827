#include "core/formatter.h"

#include "core/tests/error_of.h"
#include "core/tests/print.h"

#include <gtest/gtest.h>

namespace {

TEST(Formatter, PutsArgumentsWhereTheyBelong) {
    EXPECT_EQ(Format("{0}{1}", "A", "B"), "AB");
    EXPECT_EQ(Format("{1}{0}", "A", "B"), "BA");
    EXPECT_EQ(Format("{2}{0}-{1}{3}", "A", "B", "C", "D"), "CA-BD");
    EXPECT_EQ(Format("{{{0}}}", "a"), "{a}");
    EXPECT_EQ(Format("a}b"), "ab");
    EXPECT_EQ(Format("a}"), "a");
    EXPECT_EQ(Format("{0} {0}", "a"), " a");
    EXPECT_EQ(Format("{0} and {1}", u"é"), u"é and ");
    EXPECT_EQ(Format("{}", "x"), "x");
    EXPECT_EQ(Format("{12}", 0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, "here"), "here");
}

TEST(Formatter, WritesNumbersAsAsked) {
    EXPECT_EQ(Format("{0;.2} dB", 3.14159), "3.14 dB");
    EXPECT_EQ(Format("{+0.2} dB", 1.5), "+1.50 dB");
    EXPECT_EQ(Format("{+0.2} dB", -1.5f), "-1.50 dB");
    EXPECT_EQ(Format("{+0.2} dB", 0.0), "0.00 dB");
    EXPECT_EQ(Format("{0}", 0.5), "0.5000");
    EXPECT_EQ(Format("{0.0}", 2.5), "3");
    EXPECT_EQ(Format("{0x;02}", 10), "0A");
    EXPECT_EQ(Format("{0x}", 255u), "FF");
    EXPECT_EQ(Format("{0:02}:{1:02}", 5, 123), "05:123");
    EXPECT_EQ(Format("{0 3}", 7), "  7");
    EXPECT_EQ(Format("{0:03}", -7), "-007");
    EXPECT_EQ(Format("{0:2}", 7), "7");
    EXPECT_EQ(Format("{2+}", 1, 2, 3), "+3");
    EXPECT_EQ(Format("{0+}", 0), "0");
    EXPECT_EQ(Format("{0+}", uint64_t{1} << 63), "+9223372036854775808");
    EXPECT_EQ(Format("{0:099}", 1).Length(), 99);
    EXPECT_EQ(Format("{0.-1}", 1.4), "1");
}

// Formats also come from documents.
TEST(Formatter, SurvivesAnyFormat) {
    EXPECT_EQ(Format("[{99}{-1}{32}{0}]", 5), "[5]");
    TwFormatter many("{31}");
    for (int i = 0; i < 40; ++i) many.AppendInt64(i);
    EXPECT_EQ(many.GetResult(), "31");
    EXPECT_EQ(Format("{1}", "lost", "kept"), "kept");

    for (const char* open : {"Value {0", "{", "{0:", "{0.", "{99"})
        EXPECT_EQ(MessageOf([&] { Format(TwString::Literal(open), 1); }),
                  "Formatting string ends in an argument specification.")
            << open;
}

} // namespace
