// Recursive filters for audio. This file designs their sections; cascade.h runs them, one or more in a row.
#pragma once

#include "core/string.h"

#include <cstdint>

/// A complex number for frequency responses.
struct TwComplex {
    double re = 0.0, im = 0.0;

    /// Throws "Complex division by zero." and leaves the number as it is when there is no quotient.
    TwComplex& operator/=(const TwComplex& divisor);
    friend TwComplex operator*(const TwComplex& a, const TwComplex& b) {
        return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
    }
    TwComplex& operator+=(const TwComplex& other) {
        re += other.re;
        im += other.im;
        return *this;
    }
};

namespace TwAudioFilters {

/// Settings store the numbers of this list in some places and the names in others.
enum FilterType : int32_t {
    Peak,
    LowShelf,
    HighShelf,
    LowPass,
    HighPass,
    LowPass6,
    HighPass6,
    BandPass,
    Notch,
    AllPass,
    AllPass6
};
inline constexpr int FilterTypeCount = 11;

/// Radians per sample for a frequency in Hz. Designs are unstable from half the sample rate on and at 0, so
/// this stops short of both.
double AngularFrequency(double frequency, double sampleRate);

/// One first- or second-order section: what it was designed for and the coefficients that came out,
///
///     y[n] = b0 x[n] + b1 x[n-1] + b2 x[n-2] + c1 y[n-1] + c2 y[n-2]
///
/// It holds no signal. `TwIIRFilter` does, and follows a redesign when `version` has moved on.
template<class T> class Filter {
public:
    T cosW0 = 0, alpha = 0;
    uint32_t version = 0;
    FilterType type = Peak;
    T gain = 0; // dB
    T frequency = 0, sampleRate = 0;
    T q = 0;
    T b0 = 0, b2 = 0, c2 = 0, b1 = 0, c1 = 0;

    /// Throws "Invalid filter type." for a type outside the list.
    void Design(FilterType type, T gain, T frequency, T sampleRate, T q);
    /// The second-order step alone, for callers that have filled the fields above: many sections share one
    /// `cosW0`. `amplitude` is the root of the linear gain.
    void ComputeCoefficients(T amplitude);
    /// Lets everything through as it is.
    void DesignPassThrough();

    /// The response at w radians per sample.
    TwComplex Response(double w) const;
};
extern template class Filter<double>;

} // namespace TwAudioFilters

/// The name that settings store.
TwString GetFilterTypeName(TwAudioFilters::FilterType type);
/// `Peak` for a text that is none of them.
TwAudioFilters::FilterType ParseFilterTypeName(const TwString& name);
/// The name for people, with the slope of `order` such sections where the type has one: "Low-pass (12
/// dB/oct)".
TwString GetFilterTypeDisplayName(TwAudioFilters::FilterType type, int order, const TwString& separator);
/// The stem of the type's image.
TwString GetFilterTypeImageName(TwAudioFilters::FilterType type);
