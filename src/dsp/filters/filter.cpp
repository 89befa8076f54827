#include "dsp/filters/filter.h"

#include "core/exception.h"
#include "core/formatter.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace {

constexpr double TwoPi = 6.283185307179586;
/// Added to every computed coefficient, so that none is exactly zero.
constexpr double Guard = 1e-15f;

struct TypeInfo {
    const char *name, *displayName, *imageName;
    int slope; // dB per octave and section
};
constexpr TypeInfo typeInfos[TwAudioFilters::FilterTypeCount] = {
    {"Peak", "Peak", "peak", 0},
    {"LowShelf", "Low-shelf", "lowshelf", 0},
    {"HighShelf", "High-shelf", "highshelf", 0},
    {"LowPass", "Low-pass", "lowpass", 12},
    {"HighPass", "High-pass", "highpass", 12},
    {"LowPass6", "Low-pass", "lowpass", 6},
    {"HighPass6", "High-pass", "highpass", 6},
    {"BandPass", "Band-pass", "bandpass", 0},
    {"Notch", "Notch", "notch", 0},
    {"AllPass", "All-pass", "allpass", 12},
    {"AllPass", "All-pass", "allpass", 6},
};
static_assert(std::end(typeInfos)[-1].name);

} // namespace

TwComplex& TwComplex::operator/=(const TwComplex& divisor) {
    const auto [c, e] = divisor;
    // Dividing by the larger part first keeps the squares from overflowing.
    const bool realIsLarger = std::fabs(c) > std::fabs(e);
    const double ratio = realIsLarger ? e / c : c / e;
    const double denominator = realIsLarger ? c + e * ratio : e + c * ratio;
    if ((c == 0.0 && e == 0.0) || denominator == 0.0) throw TwException("Complex division by zero.");
    *this = realIsLarger ? TwComplex{(re + im * ratio) / denominator, (im - re * ratio) / denominator}
                         : TwComplex{(re * ratio + im) / denominator, (im * ratio - re) / denominator};
    return *this;
}

namespace TwAudioFilters {

double AngularFrequency(double frequency, double sampleRate) {
    if (!(frequency < 0.5 * sampleRate)) frequency = 0.499 * sampleRate;
    return TwoPi * std::max(frequency, 1e-6 * sampleRate) / sampleRate;
}

template<class T> void Filter<T>::Design(FilterType type, T gain, T frequency, T sampleRate, T q) {
    Type = type;
    Frequency = frequency;
    SampleRate = sampleRate;
    Q = q;
    const T w0 = AngularFrequency(frequency, sampleRate);

    if (type == LowPass6 || type == HighPass6 || type == AllPass6) {
        ++Version;
        const T x = std::exp(-w0);
        B1 = B2 = C2 = 0;
        C1 = x + Guard;
        if (type == LowPass6) {
            B0 = (1 - x) + Guard;
        } else if (type == HighPass6) {
            B0 = (1 + x) / 2 + Guard;
            B1 = Guard - (1 + x) / 2;
        } else {
            B0 = x + Guard;
            B1 = -1 + Guard;
        }
        return;
    }
    CosW0 = std::cos(w0);
    Alpha = std::sin(w0) / (2 * q);
    Gain = gain;
    ComputeCoefficients(std::pow(T(10), gain / 40));
}

template<class T> void Filter<T>::ComputeCoefficients(T A) {
    ++Version;
    const T c = CosW0, a = Alpha;
    T b0, b1, b2, a0 = 1 + a, a1 = -2 * c, a2 = 1 - a;
    switch (Type) {
    case Peak:
        b0 = 1 + a * A, b1 = -2 * c, b2 = 1 - a * A;
        a0 = 1 + a / A, a2 = 1 - a / A;
        break;
    case LowShelf:
    case HighShelf: {
        // The two mirror each other: one is the other with the frequency axis turned round.
        const T s = Type == LowShelf ? 1 : -1;
        const T sum = A + 1, difference = s * (A - 1) * c, slope = 2 * std::sqrt(A) * a;
        b0 = A * (sum - difference + slope);
        b1 = s * 2 * A * ((A - 1) - s * (A + 1) * c);
        b2 = A * (sum - difference - slope);
        a0 = sum + difference + slope;
        a1 = s * -2 * ((A - 1) + s * (A + 1) * c);
        a2 = sum + difference - slope;
        break;
    }
    case LowPass: b0 = b2 = (1 - c) / 2, b1 = 1 - c; break;
    case HighPass: b0 = b2 = (1 + c) / 2, b1 = -(1 + c); break;
    case BandPass: b0 = a, b1 = 0, b2 = -a; break;
    case Notch: b0 = b2 = 1, b1 = -2 * c; break;
    case AllPass: b0 = 1 - a, b1 = -2 * c, b2 = 1 + a; break;
    default: throw TwException({}, "Invalid filter type.", 2);
    }
    const T k = 1 / a0;
    B0 = k * b0 + Guard;
    B1 = k * b1 + Guard;
    B2 = k * b2 + Guard;
    C1 = -(k * a1) + Guard;
    C2 = -(k * a2) + Guard;
}

template<class T> void Filter<T>::DesignPassThrough() {
    ++Version;
    B0 = 1;
    B1 = B2 = C1 = C2 = 0;
}

template<class T> TwComplex Filter<T>::Response(double w) const {
    const TwComplex z1{std::cos(w), -std::sin(w)}, z2 = z1 * z1;
    TwComplex response{B0 + B1 * z1.re + B2 * z2.re, B1 * z1.im + B2 * z2.im};
    return response /= {1 - C1 * z1.re - C2 * z2.re, -(C1 * z1.im + C2 * z2.im)};
}

template class Filter<double>;

} // namespace TwAudioFilters

TwString GetFilterTypeName(TwAudioFilters::FilterType type) {
    return TwString::Literal(typeInfos[type].name);
}
TwAudioFilters::FilterType ParseFilterTypeName(const TwString& name) {
    for (int type = 0; type < TwAudioFilters::FilterTypeCount; ++type)
        if (CompareNoCase(name, TwString::Literal(typeInfos[type].name)) == 0)
            return static_cast<TwAudioFilters::FilterType>(type);
    return TwAudioFilters::Peak;
}
TwString GetFilterTypeImageName(TwAudioFilters::FilterType type) {
    return TwString::Literal(typeInfos[type].imageName);
}
TwString GetFilterTypeDisplayName(TwAudioFilters::FilterType type, int order, const TwString& separator) {
    const TypeInfo& info = typeInfos[type];
    const TwString name = TwString::Literal(info.displayName);
    return info.slope == 0 ? name : Format("{0}{2}({1} dB/oct)", name, info.slope * order, separator);
}
