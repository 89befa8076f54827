#include "gui/edit/text_lines.h"

#include "gui/draw/font.h"
#include "gui/draw/tests/box_font.h"

#include <gtest/gtest.h>

namespace {

/// Letters are 10 wide, spaces 5.
struct BoxFont : TwFont {
    const std::vector<uint8_t> bytes = MakeBoxFont("Box", "Regular");
    BoxFont() {
        LoadFromMemory(bytes.data(), int(bytes.size()));
        SetSize(20, 0);
    }
};

std::string Write(const TwTextLines& lines) {
    std::string all;
    for (int i = 0; i < int(lines.GetLines().size()); ++i)
        all += (i ? "|" : "") + std::to_string(lines.GetLines()[i].start) + lines.GetText(i).ToUtf8();
    return all;
}

TEST(TextLines, Break) {
    BoxFont font;
    const struct {
        const char* text;
        int width; // 0: lines do not wrap
        const char* lines;
    } cases[] = {
        {"", 0, "0"},
        {"ab", 0, "0ab"},
        {"ab\n", 0, "0ab|3"},
        {"\nabc d\ne", 0, "0|1abc d|7e"},
        {"", 61, "0"},
        {"ab\n", 61, "0ab|3"},
        {"aaa bbb", 61, "0aaa|4bbb"},
        {"aaa bbb", 66, "0aaa bbb"},
        {"aaa bbb", 65, "0aaa|4bbb"}, // the cursor needs a pixel, too
        {"aaa  bb", 31, "0aaa|4 bb"},
        {"aaa ", 31, "0aaa "},
        {"aaa \nb", 31, "0aaa|4|5b"},
        {"abcdefg h", 31, "0abc|3def|6g h"},
        {"a bcdef", 31, "0a|2bcd|5ef"},
        {"abc", 5, "0a|1b|2c"},
        {"abc\U0001F600", 31, "0abc|3\U0001F600"},
        {"\U0001F600\U0001F600", 5, "0\U0001F600|2\U0001F600"},
    };
    for (const auto& c : cases) {
        const TwTextLines lines(TwString::FromUtf8(c.text), font, c.width, c.width > 0);
        EXPECT_EQ(Write(lines), c.lines) << c.text << " in " << c.width;
    }
    EXPECT_EQ(TwTextLines("ab\nabc\n", font, 0, false).GetWidest(), 30);
}

TEST(TextLines, Positions) {
    BoxFont font;
    const TwTextLines lines("ab\nc d\n\nefghij", font, 41, true); // ab|c d||efgh|ij
    const int lineOf[] = {0, 0, 0, 1, 1, 1, 1, 2, 3, 3, 3, 3, 3, 4, 4};
    for (int i = 0; i < int(std::size(lineOf)); ++i) EXPECT_EQ(lines.FindLine(i), lineOf[i]) << i;
    EXPECT_EQ(lines.GetX(6), 25);
    EXPECT_EQ(lines.GetX(12), 40);
    EXPECT_EQ(lines.GetPositionAt(1, 24), 5);
    EXPECT_EQ(lines.GetPositionAt(1, 1000), 6);
    EXPECT_EQ(lines.GetPositionAt(1, -3), 3);
    EXPECT_EQ(lines.GetPositionAt(99, 10), 13);

    EXPECT_EQ(lines.MoveByLines(2, 1), 5);
    EXPECT_EQ(lines.MoveByLines(2, 3), 10);
    EXPECT_EQ(lines.MoveByLines(10, -100), 2);
    EXPECT_EQ(lines.MoveByLines(1, -1), 1);
    EXPECT_EQ(lines.MoveByLines(14, 5), 14);
}

TEST(TextLines, Scrolling) {
    EXPECT_EQ(ScrollTo(5, 3, 4), 4);
    EXPECT_EQ(ScrollTo(5, 3, 7), 5);
    EXPECT_EQ(ScrollTo(5, 3, 8), 6);
    EXPECT_EQ(ScrollTo(5, 0, 8), 8);

    BoxFont font;
    const TwString text = "abcdefgh";
    EXPECT_EQ(FindFirstVisible(text, font, 2, 5, 30), 2);
    EXPECT_EQ(FindFirstVisible(text, font, 2, 6, 39), 3);
    EXPECT_EQ(FindFirstVisible(text, font, 2, 1, 30), 1);
    EXPECT_EQ(FindPosition(text, font, 2, 19), 3);
    EXPECT_EQ(FindPosition(text, font, 2, 500), 8);
    EXPECT_EQ(FindPosition(text, font, 5, -11), 3);
    EXPECT_EQ(FindPosition(text, font, 5, -500), 0);
}

} // namespace
