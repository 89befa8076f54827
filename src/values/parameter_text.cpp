#include "values/parameter_text.h"

#include "values/units.h"

#include <cmath>

namespace {

using Number = std::optional<double>;

class UnitText final : public TwParameterText {
public:
    constexpr UnitText(TwString (*format)(double), Number (*parse)(double))
        : format_(format), parse_(parse) {}

    TwString Format(double value) const override { return format_(value); }
    Number Parse(const TwString& text) const override { return parse_(TwNumberFormat::ParseDouble(text)); }

private:
    TwString (*format_)(double);
    Number (*parse_)(double number);
};

/// Amplitudes in decibels. What is stored, to the power of `Power`, is the amplitude.
template<int Power> class VolumeText final : public TwParameterText {
public:
    constexpr VolumeText() = default;

    TwString Format(double value) const override { return FormatAmplitudeAsDecibels(std::pow(value, Power)); }
    Number Parse(const TwString& text) const override {
        if (CompareNoCase(text, "silence") == 0) return 0.0;
        return std::pow(10.0, TwNumberFormat::ParseDouble(text) * 0.05 / Power);
    }
};

constexpr UnitText Percent(FormatPercent, [](double number) -> Number { return number * 0.01; });
constexpr UnitText Time(FormatTime, [](double number) -> Number { return number * 0.001; });
constexpr UnitText PeakTime([](double value) { return value <= 0.00001 ? "Peak" : FormatTime(value); },
                            [](double number) -> Number { return number * 0.001; });
constexpr UnitText Degrees(FormatDegreesFrom01, [](double number) -> Number { return number * (1 / 360.0); });
constexpr UnitText LogFrequency(FormatLogFrequency, [](double number) {
    return number > 0 ? Number(std::log10(number)) : std::nullopt;
});
constexpr UnitText Frequency(FormatFrequency, [](double number) -> Number { return number; });
constexpr VolumeText<1> Volume;
constexpr VolumeText<2> SquaredVolume;
constexpr UnitText Pan(FormatPan, [](double number) -> Number { return number * 0.01; });

} // namespace

const TwParameterText& PercentParameterText = Percent;
const TwParameterText& TimeParameterText = Time;
const TwParameterText& PeakTimeParameterText = PeakTime;
const TwParameterText& DegreesParameterText = Degrees;
const TwParameterText& LogFrequencyParameterText = LogFrequency;
const TwParameterText& FrequencyParameterText = Frequency;
const TwParameterText& VolumeParameterText = Volume;
const TwParameterText& SquaredVolumeParameterText = SquaredVolume;
const TwParameterText& PanParameterText = Pan;
