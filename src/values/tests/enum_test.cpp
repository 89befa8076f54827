#include "values/enum.h"

#include "core/exception.h"
#include "core/string_list.h"
#include "core/tests/print.h"
#include "core/thread.h"
#include "io/xml.h"
#include "values/definition.h"
#include "values/list_value.h"
#include "values/number_kinds.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

namespace {

namespace V = TwVocabularies;

constexpr const char* Ranges[] = {"Up and down", "Full range", "Up only", "Down only", "Interval"};
constexpr const char* Speeds[] = {"Slowest", "Slow",    "Medium", "Fast",
                                  "Fastest", "Extreme", "Custom", "Custom (logarithmic)"};
constexpr const TwVocabulary& RangeMode = TwVocabularyOf<Ranges>;
constexpr TwVocabulary Speed = MakeVocabulary<Speeds>(3, 3);

const TwVocabulary* const AllVocabularies[] = {
    &V::StdIcon,
    &V::StdBitmap,
    &V::StdCursor,
    &V::StdFont,
    &V::StdColor,
    &V::HorizontalObjectLayout,
    &V::VerticalObjectLayout,
    &V::ControlType,
    &V::CaptionType,
    &V::ModalValue,
    &V::CheckBoxState,
    &V::ColorOp,
    &V::BitmapFill,
    &V::Alignment,
    &V::Language,
    &V::Country,
    &V::ThreadPriority,
    &RangeMode,
    &Speed,
};

TEST(Vocabulary, FindsEveryIdentifierInAnyCase) {
    for (const TwVocabulary* vocabulary : AllVocabularies)
        for (int i = 0; i < vocabulary->count; ++i) {
            const TwString name = vocabulary->GetName(i);
            EXPECT_EQ(ParseEnum(*vocabulary, name), i) << name.ToUtf8();
            EXPECT_EQ(ParseEnum(*vocabulary, name.ToUpper()), i) << name.ToUtf8();
        }
}

TEST(Vocabulary, OtherTextsMeanWhatEachSays) {
    for (const TwVocabulary* vocabulary : AllVocabularies) {
        SCOPED_TRACE(vocabulary->names[0]);
        const bool strict =
            vocabulary == &V::ColorOp || vocabulary == &V::BitmapFill || vocabulary == &V::Alignment;
        const int fallback = vocabulary == &Speed ? 3 : 0;
        EXPECT_EQ(ParseEnum(*vocabulary, {}), vocabulary == &V::ColorOp ? 1 : fallback);
        for (const TwString& text : {TwString("nothing of this"), vocabulary->GetName(1) + " "}) {
            if (strict)
                EXPECT_THROW(ParseEnum(*vocabulary, text), TwException);
            else
                EXPECT_EQ(ParseEnum(*vocabulary, text), fallback);
        }
    }
    try {
        ParseEnum(V::ColorOp, "Mix");
        FAIL();
    } catch (const TwException& e) {
        EXPECT_EQ(e.message, "Invalid TwColorOp identifier to parse (Mix).");
    }
}

TEST(Vocabulary, NumbersAreThoseOfDocuments) {
    const struct {
        const TwVocabulary& vocabulary;
        const char* name;
        int number;
    } cases[] = {{V::Language, "Nynorsk", 141}, {V::Language, "C", 1},    {V::Country, "Zimbabwe", 240},
                 {V::StdIcon, "phone", 52},     {V::Alignment, "yyy", 3}, {RangeMode, "Up only", 2},
                 {RangeMode, "Full", 0},        {Speed, "Custom", 6},     {V::StdFont, "Large 4", 0}};
    for (const auto& c : cases)
        EXPECT_EQ(ParseEnum(c.vocabulary, TwString::Literal(c.name)), c.number) << c.name;
    EXPECT_EQ(V::ThreadPriority.GetName(TwThread::Critical), "Critical");
}

TEST(Vocabulary, ForgivesAccentsBehindTheHashedPrefix) {
    const std::pair<const TwVocabulary&, int> prefixes[] = {
        {RangeMode, 2},   {V::ControlType, 1}, {V::ColorOp, 8}, {V::StdIcon, 11},
        {V::Language, 9}, {V::Country, 10},    {Speed, 6}};
    for (const auto& [vocabulary, length] : prefixes) EXPECT_EQ(vocabulary.prefixLength, length);
    constexpr TwIdentifierIndex index(Ranges);
    EXPECT_TRUE(std::ranges::equal(index.slots, std::array{2, 4, 0, 1, 3}));
    EXPECT_TRUE(std::ranges::equal(index.next, std::array{5, 0, 1, 5, 5}));
    EXPECT_EQ(ParseEnum(V::StdBitmap, u"exclamatión"), 4);
    EXPECT_EQ(ParseEnum(V::StdBitmap, u"éxclamation"), 0);
}

TEST(EnumValue, KeepsToItsIdentifiers) {
    int number = 60;
    TwValueEnum icon(V::StdIcon, &number);
    EXPECT_EQ(number, 52);
    EXPECT_EQ(icon.defaultValue, 52);

    TwValueEnum mode(RangeMode);
    EXPECT_TRUE(mode.SetNormalized(0.6));
    EXPECT_EQ(mode.GetDisplayText(), "Up only");
    EXPECT_EQ(mode.GetNormalized(), 0.5);
    EXPECT_TRUE(mode.Step(2, 5));
    EXPECT_FALSE(mode.Step(1, 5));
    EXPECT_TRUE(mode.SetNormalized(2));
    EXPECT_EQ(mode.value.Get(), 4);
    EXPECT_EQ(mode.GetStepContent(1)->text, "Full range");
    EXPECT_EQ(mode.GetStepCount(), 5);
}

TEST(EnumValue, IsStoredByIdentifier) {
    TwXMLItem item;
    TwValueEnum font(V::StdFont, 4);
    font.Save(item);
    EXPECT_EQ(item.GetAttribute("value"), "large1");
    item.SetAttribute("value", "LARGE4");
    font.Load(item);
    EXPECT_EQ(font.value.Get(), 7);
    // Unknown is the fallback of the vocabulary, missing is the default.
    item.SetAttribute("value", "huge");
    font.Load(item);
    EXPECT_EQ(font.value.Get(), 0);
    font.Load(TwXMLItem());
    EXPECT_EQ(font.value.Get(), 4);
}

TEST(ListValue, HasTheNamesOfItsOwner) {
    const char* const names[] = {"All", "Channel 1", "Channel 2"};
    int number = 7;
    TwValueList channel(&number, names, 3);
    EXPECT_EQ(number, 2);
    EXPECT_FALSE(channel.SetFromText("channel"));
    EXPECT_TRUE(channel.SetFromText("CHANNEL 1"));
    EXPECT_EQ(number, 1);

    TwXMLItem item;
    channel.textCallback = [](const TwString&) -> TwString { return "shown only"; };
    channel.Save(item);
    EXPECT_EQ(item.GetAttribute("value"), "Channel 1");
    item.SetAttribute("value", "Channel 9");
    channel.Load(item);
    EXPECT_EQ(number, 1);
    channel.Load(TwXMLItem());
    EXPECT_EQ(number, 2);

    TwStringList texts;
    TwValueList empty(&number, texts);
    EXPECT_EQ(number, 0);
    EXPECT_EQ(empty.GetDisplayText(), "");
    EXPECT_FALSE(empty.SetFromText(""));
    EXPECT_FALSE(empty.Step(1, 0));
    texts.Append("one");
    texts.Append("two");
    TwValueList two(1, texts);
    EXPECT_EQ(two.GetNormalized(), 1);
    EXPECT_EQ(two.GetContentAt(0.4)->text, "one");
}

TwXMLItem Definition(std::initializer_list<std::pair<const char*, const char*>> attributes) {
    TwXMLItem item("value");
    for (const auto& [name, value] : attributes)
        item.SetAttribute(TwString::Literal(name), TwString::Literal(value));
    return item;
}

TEST(Definition, MakesTheDescribedValue) {
    const auto volume = CreateValue(Definition({{"type", "Volume"}, {"id", "Gain"}, {"default", "0.5"}}));
    EXPECT_EQ(volume->name, "Gain");
    EXPECT_EQ(volume->GetDisplayText(), "-6.02 dB");
    EXPECT_TRUE(volume->Step(1, 0));
    EXPECT_TRUE(volume->SetDefault());

    const auto frequency =
        CreateValue(Definition({{"type", "frequency"}, {"min", "50"}, {"max", "5000"}, {"value", "500"}}));
    EXPECT_DOUBLE_EQ(frequency->GetNormalized(), 0.5);

    const auto quarters =
        CreateValue(Definition({{"type", "stepdouble"}, {"step", "0.25"}, {"value", "3.3"}}));
    quarters->Clamp();
    EXPECT_EQ(quarters->ToText(), "3.250000");

    const auto integer =
        CreateValue(Definition({{"type", "INT32"}, {"max", "1000"}, {"inc", "50"}, {"format", "{0} x"}}));
    const auto* number = dynamic_cast<TwValueNumber<int32_t>*>(integer.get());
    ASSERT_TRUE(number);
    EXPECT_EQ(number->maximum, 1000);
    EXPECT_EQ(number->maxIncrement, 50);
    EXPECT_EQ(number->GetDisplayText(), "0 x");

    const auto state =
        CreateValue(Definition({{"type", "CheckBoxState"}, {"default", "grayed"}, {"value", "ON"}}));
    EXPECT_EQ(state->GetDisplayText(), "on");
    state->SetDefault();
    EXPECT_EQ(state->GetDisplayText(), "grayed");

    EXPECT_FALSE(CreateValue(Definition({{"type", "bool"}})));
    EXPECT_THROW(CreateValue(Definition({})), TwException);
}

TEST(Definition, EveryTypeStartsAtItsOwnValue) {
    const struct {
        const char *type, *text;
    } cases[] = {{"int", "0"},
                 {"int64", "0"},
                 {"int16", "0"},
                 {"float", "0.0000"},
                 {"double", "0.0000"},
                 {"percents", "0.00%"},
                 {"signalgeneratorshape", "Sine"},
                 {"frequency", "1000 Hz"},
                 {"frequencylog", "100 Hz"},
                 {"frequencylinear", "1000 Hz"},
                 {"panorama", "center"},
                 {"pitch", "+1.00"},
                 {"timems", "1000 ms"},
                 {"stdicon", "left"},
                 {"stdbitmap", "yes"},
                 {"stdcursor", "arrow"},
                 {"stdfont", "normal"},
                 {"stdcolor", "text"},
                 {"horizontalobjectlayout", "Left"},
                 {"verticalobjectlayout", "Top"},
                 {"language", "Default"},
                 {"country", "Default"},
                 {"threadpriority", "Idle"},
                 {"controltype", "empty"},
                 {"captiontype", "none"},
                 {"modalvalue", "none"}};
    for (const auto& c : cases) {
        const auto value = CreateValue(Definition({{"type", c.type}}));
        ASSERT_TRUE(value) << c.type;
        EXPECT_EQ(value->GetDisplayText(), TwString::Literal(c.text)) << c.type;
    }
}

} // namespace
