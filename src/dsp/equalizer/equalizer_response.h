#pragma once

#include "dsp/equalizer/equalizer.h"

#include <vector>

/// How an equalizer changes a sound, as it was set when this was made: for its graph, which asks for hundreds
/// of frequencies.
class TwEqualizerResponse {
public:
    explicit TwEqualizerResponse(const TwEqualizerProcessor& equalizer);

    /// At log10 of a frequency.
    double GetDecibels(double logFrequency) const;

private:
    std::vector<TwEqualizerProcessor::Section> sections_;
    double sampleRate_;
};
