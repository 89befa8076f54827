#include "dsp/equalizer/equalizer_response.h"

#include <cmath>
#include <numbers>

TwEqualizerResponse::TwEqualizerResponse(const TwEqualizerProcessor& equalizer) {
    const TwLockGuard guard(equalizer.lock);
    sampleRate_ = equalizer.sampleRate;
    for (const auto sections : {equalizer.GetSections(), equalizer.GetHighPass(), equalizer.GetLowPass()})
        sections_.insert(sections_.end(), sections.begin(), sections.end());
}

double TwEqualizerResponse::GetDecibels(double logFrequency) const {
    const double w = 2 * std::numbers::pi * std::pow(10.0, logFrequency) / sampleRate_;
    double level = 1.0;
    for (const TwEqualizerProcessor::Section& section : sections_) {
        const TwComplex response = section.Response(w);
        level *= std::hypot(response.re, response.im);
    }
    return 20 * std::log10(level);
}
