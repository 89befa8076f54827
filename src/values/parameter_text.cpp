#include "values/parameter_text.h"

#include "core/char_filter.h"
#include "core/formatter.h"
#include "values/units.h"

#include <cmath>

namespace {

using Number = std::optional<double>;

/// What changes a number when it stands behind it, be it shown, as "kHz" and "left" are, or only typed.
struct Word {
    const char* start;
    double factor;
};

/// Where the letters behind the number begin, or the percent sign if that is the word.
int FindWord(const TwString& text, const Word& word) {
    int i = 0;
    while (text[i] != char16_t(*word.start) && TwString(" 0123456789.+-eE%").FindChar(text[i]) >= 0) ++i;
    return i;
}

/// Whether the text is one that stands for a value without a number.
bool IsWord(TwString text, const char* word) {
    text.Trim();
    return CompareNoCase(text, TwString::Literal(word)) == 0;
}

class UnitText final : public TwParameterText {
public:
    constexpr UnitText(TwString (*format)(double), Number (*parse)(double), Word word = {"", 1.0},
                       const char* zero = "0", Word other = {"", 1.0})
        : format_(format), parse_(parse), words_{word, other}, zero_(zero) {}

    TwString Format(double value) const override { return format_(value); }
    Number Parse(const TwString& text) const override {
        if (IsWord(text, zero_)) return parse_(0.0);
        const Number number = TwNumberFormat::FindDouble(text);
        if (!number) return {};
        double factor = 1.0;
        for (const Word& word : words_) {
            const int place = FindWord(text, word);
            if (text.FindNoCase(TwString::Literal(word.start), place) == place) factor *= word.factor;
        }
        return parse_(*number * factor);
    }

private:
    TwString (*format_)(double);
    Number (*parse_)(double number);
    const Word words_[2];
    const char* const zero_;
};

/// Amplitudes in decibels, also typed in percent. What is stored, to the power of `Power`, is the amplitude.
template<int Power> class VolumeText final : public TwParameterText {
public:
    constexpr VolumeText() = default;

    TwString Format(double value) const override { return FormatAmplitudeAsDecibels(std::pow(value, Power)); }
    Number Parse(const TwString& text) const override {
        for (const char* silence : {"silence", "-inf", "-inf dB"})
            if (IsWord(text, silence)) return 0.0;
        const Number number = TwNumberFormat::FindDouble(text);
        if (!number) return {};
        if (text.FindChar(u'%') >= 0) return std::pow(std::fmax(*number * 0.01, 0.0), 1.0 / Power);
        return std::pow(10.0, *number * 0.05 / Power);
    }
};

constexpr Word Seconds = {"s", 1000.0}, Microseconds = {"u", 0.001};
Number FromMilliseconds(double number) { return number * 0.001; }

} // namespace

constinit const TwParameterText& PercentParameterText =
    UnitText(FormatPercent, [](double number) -> Number { return number * 0.01; });
constinit const TwParameterText& FractionParameterText =
    UnitText([](double value) { return TwString::FromDouble(value, 6); },
             [](double number) -> Number { return number; }, {"%", 0.01});
constinit const TwParameterText& TimeParameterText =
    UnitText(FormatTime, FromMilliseconds, Seconds, "0", Microseconds);
constinit const TwParameterText& PeakTimeParameterText =
    UnitText([](double value) { return value <= 0.00001 ? "Peak" : FormatTime(value); }, FromMilliseconds,
             Seconds, "Peak", Microseconds);
constinit const TwParameterText& DegreesParameterText =
    UnitText(FormatDegreesFrom01, [](double number) -> Number { return number * (1 / 360.0); }, {"%", 3.6});
constinit const TwParameterText& LogFrequencyParameterText = UnitText(
    FormatLogFrequency, [](double number) { return number > 0 ? Number(std::log10(number)) : std::nullopt; },
    {"k", 1000.0});
constinit const TwParameterText& FrequencyParameterText =
    UnitText(FormatFrequency, [](double number) -> Number { return number; }, {"k", 1000.0});
constinit const TwParameterText& VolumeParameterText = VolumeText<1>();
constinit const TwParameterText& SquaredVolumeParameterText = VolumeText<2>();
// To the nearest percent: a position that was typed is computed and comes back a little smaller.
constinit const TwParameterText& PanParameterText =
    UnitText([](double pan) { return FormatPan(pan + 0.005 * ((pan > 0) - (pan < 0))); },
             [](double number) -> Number { return number * 0.01; }, {"l", -1.0}, "center");

constinit const TwParameterText& SemitonesParameterText =
    UnitText([](double value) { return ::Format("{+0.02} semitones", value); },
             [](double number) -> Number { return number; }, {"c", 0.01});

static bool HasThousands(const TwString& text) {
    const double number = std::fabs(TwNumberFormat::ParseDouble(text));
    return number >= 1000 || (number >= 1 && text.FindNoCase("kHz") >= 0);
}

TwString ReadTypedNumber(const TwString& text, const TwString& least, const TwString& greatest) {
    TwString typed;
    for (int i = 0; i < text.Length(); ++i) typed.AppendChar(ReadNumeral(text[i]));
    const auto isDigit = [&](int i) { return i >= 0 && typed[i] >= u'0' && typed[i] <= u'9'; };
    const bool hasThousands = HasThousands(least) || HasThousands(greatest);
    const auto isParted = [&](int i) {
        return isDigit(i - 1) && isDigit(i + 1) && TwString(", '").FindChar(typed[i]) >= 0;
    };
    TwString read;
    int first = 0; // digit of the present number
    for (int i = 0; i < typed.Length(); ++i) {
        if (isDigit(i) && !isDigit(i - 1) && !(i > 0 && isParted(i - 1))) first = i;
        int digits = 0;
        while (isDigit(i + 1 + digits)) ++digits;
        if (typed[i] == u' ' && i > 0 && (typed[i - 1] == u'-' || typed[i - 1] == u'+')) continue;
        if (hasThousands && isParted(i) && digits == 3 && typed[first] != u'0') continue;
        read.AppendChar(typed[i] == u',' && digits > 0 ? u'.' : typed[i]);
    }
    return read;
}
