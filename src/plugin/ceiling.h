#pragma once

#include <algorithm>
#include <cmath>

/// The last resort for ears and loudspeakers. Settings that change in the wrong moment can make filters and
/// levels meet that don't belong together, and a burst of some milliseconds would be louder by 30 dB than all
/// before. So far above full scale, a sound grows slowly to its level; below, nothing is touched.
class TwCeiling {
public:
    void Reset(double sampleRate) {
        *this = {};
        sampleRate_ = sampleRate;
    }

    /// All channels keep their balance.
    void Apply(float* const* sound, int channels, int count) {
        float loudest = 0.0f;
        for (int c = 0; c < channels; ++c)
            for (int i = 0; i < count; ++i) loudest = std::max(loudest, std::fabs(sound[c][i]));
        if (loudest <= Start && height_ <= Start && gain_ >= 1.0) return;

        const double rise = std::pow(10.0, 0.3 / sampleRate_), fall = std::pow(rise, -0.1); // 6 and 0.6 dB/s
        const double recovery = 20.0 / sampleRate_;
        for (int i = 0; i < count; ++i) {
            double peak = 0.0;
            for (int c = 0; c < channels; ++c) peak = std::max(peak, double(std::fabs(sound[c][i])));
            if (peak * gain_ > height_) {
                gain_ = height_ / peak;
                rising_ = int(0.3 * sampleRate_); // a drum that is meant to be so loud soon is
            }
            for (int c = 0; c < channels; ++c) sound[c][i] *= float(gain_);
            height_ = rising_ > 0 ? height_ * rise : std::max(height_ * fall, Start);
            rising_ = std::max(rising_ - 1, 0);
            gain_ = std::min(gain_ + recovery, 1.0);
        }
    }

private:
    static constexpr double Start = 10.0; // +20 dBFS
    double sampleRate_ = 48000.0, height_ = Start, gain_ = 1.0;
    int rising_ = 0; // for so many samples
};
