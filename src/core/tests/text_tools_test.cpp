#include "core/char_filter.h"
#include "core/exception.h"
#include "core/format_matcher.h"
#include "core/keyed_list.h"
#include "core/string_list.h"
#include "core/tests/print.h"
#include "core/words.h"

#include <gtest/gtest.h>

#include <climits>

namespace {

TwString Split(const TwString& text, char16_t separator) {
    TwStringList pieces;
    text.Split(separator, pieces);
    return pieces.Join("|") + Format(" {0}", pieces.Count());
}

TwString SplitByString(const TwString& text, const TwString& separator) {
    TwStringList pieces;
    text.SplitByString(separator, pieces);
    return pieces.Join("|") + Format(" {0}", pieces.Count());
}

TEST(TextTools, Search) {
    const TwString text = "Hello World";
    EXPECT_EQ(text.FindNoCase("WORLD", 0), 6);
    EXPECT_EQ(text.FindNoCase("WORLD", 7), -1);
    EXPECT_EQ(text.FindNoCase("", 0), -1);
    EXPECT_EQ(text.FindNoCase("worlds", 0), -1);
}

TEST(TextTools, ReplacementsAreNotSearchedAgain) {
    TwString dashes = "a-b-c", names = "Abc abc", letters = "aaa";
    EXPECT_EQ(dashes.ReplaceChar(u'-', "--"), 2);
    EXPECT_EQ(dashes, "a--b--c");
    EXPECT_EQ(names.ReplaceNoCase("ABC", "x"), 2);
    EXPECT_EQ(names, "x x");
    EXPECT_EQ(letters.ReplaceNoCase("a", "aa"), 3);
    EXPECT_EQ(letters, "aaaaaa");
}

TEST(TextTools, Split) {
    EXPECT_EQ(Split("a,,b,", u','), "a||b 3");
    EXPECT_EQ(Split(",a", u','), "a 1");
    EXPECT_EQ(Split(",,", u','), " 0");
    EXPECT_EQ(SplitByString("x - y - z", " - "), "x|y|z 3");
    EXPECT_EQ(SplitByString(" - y", " - "), "|y 2");
    EXPECT_EQ(SplitByString("a b", ""), "a b 1");
}

TEST(TextTools, Trim) {
    TwString text = "  \t x y \r\n", blank = " \t";
    text.Trim();
    EXPECT_EQ(text, "x y");
    blank.Trim();
    EXPECT_EQ(blank, "");
}

TEST(TextTools, Words) {
    EXPECT_EQ(JoinWithDash("", "Gain"), "Gain");
    EXPECT_EQ(JoinWithDash("Band 1", "Gain"), "Band 1 - Gain");
    EXPECT_EQ(TwNameWords("Gain").GetSimilarity(TwNameWords("Band 1 Gain")), INT_MAX);
    EXPECT_EQ(TwNameWords("Band 1 Gain").GetSimilarity(TwNameWords("band 1 gain")), 5);
    EXPECT_EQ(HexDigitValue(u'c'), 12);
    EXPECT_THROW(HexDigitValue(u'g'), TwException);
}

TEST(TextTools, ListsSortWithoutCaseAndAccents) {
    TwStringList list;
    for (const TwString& text : {TwString("b"), TwString("A"), TwString(u"é"), TwString("C")})
        list.Append(text);
    list.QuickSort(0, 3);
    EXPECT_EQ(list.Join(","), TwString(u"A,b,C,é"));
    EXPECT_EQ(list.InsertSorted("E"), 3);

    struct Record {
        TwString key;
        int value;
    };
    TwKeyedList<Record> records;
    for (const auto& [key, value] : {std::pair("gamma", 3), {"alpha", 1}, {"Beta", 2}, {"ALPHA", 0}})
        records.InsertSorted({TwString::Literal(key), value});
    EXPECT_EQ(records[0].value, 0);
    EXPECT_EQ(records.FindSorted("BETA"), 2);
    EXPECT_EQ(records.FindSorted(0, 1, "BETA"), -1);
    EXPECT_EQ(records.FindSorted("delta"), -1);
}

TEST(TextTools, CharFilters) {
    const struct {
        const TwCharFilter& filter;
        TwString allowed, refused;
    } cases[] = {
        {TwCharFilter::AllFilter, u"aé\n", ""},       {TwCharFilter::LettersFilter, "azAZ", u"0 @[`{é"},
        {TwCharFilter::AlphaFilter, "aZ09-. ", ",+"}, {TwCharFilter::IntegerHexaFilter, "09afAF", "gG-"},
        {TwCharFilter::IntegerFilter, "09-", "a."},   {TwCharFilter::FloatFilter, "09-.,", "e+"}};
    for (const auto& c : cases) {
        for (int i = 0; i < c.allowed.Length(); ++i) EXPECT_TRUE(c.filter.IsAllowed(c.allowed[i])) << i;
        for (int i = 0; i < c.refused.Length(); ++i) EXPECT_FALSE(c.filter.IsAllowed(c.refused[i])) << i;
    }
}

TEST(FormatMatcher, ReadsNumbers) {
    const struct {
        TwString format, text;
        int matched;
        double value;
    } cases[] = {{"{0;.2} dB", "3.14 dB", 1, 3.14},
                 {"{0;.2} dB", "3.14dB", 1, 3.14},
                 {"{0} Hz", "  440 Hz", 1, 0},
                 {"x{0}", "y5", 0, -1},
                 {"{0}%", "50%", 1, 50},
                 {"{{{0}}}", "{7}", 1, 7},
                 {"{99}", "5", 1, 0},
                 {"{0}}", "5", 1, 5}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.format.ToUtf8() + " " + c.text.ToUtf8());
        double value = -1;
        TwFormatMatcher matcher(c.format, c.text);
        matcher.ReadDouble(value);
        EXPECT_EQ(matcher.GetMatchedCount(), c.matched);
        EXPECT_EQ(value, c.value);
    }
}

TEST(FormatMatcher, IntegersMustBeThere) {
    uint8_t hour = 1, minute = 2;
    TwFormatMatcher time("{0:02}:{1:02}", "07:45");
    time.ReadInt8(hour).ReadInt8(minute);
    EXPECT_EQ(hour, 7);
    EXPECT_EQ(minute, 45);
    EXPECT_EQ(time.GetMatchedCount(), 2);

    int64_t hexadecimal = 0;
    TwFormatMatcher("{0x}", "ff").ReadInt64(hexadecimal);
    EXPECT_EQ(hexadecimal, 255);

    int32_t number = 5;
    TwFormatMatcher letters("{0}", "ff");
    letters.ReadInt32(number);
    EXPECT_EQ(number, 0);
    EXPECT_EQ(letters.GetMatchedCount(), 0);
}

} // namespace
