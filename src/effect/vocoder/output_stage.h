#pragma once

#include "effect/vocoder/parameters.h"

/// A value that moves in the course of a block.
struct VocoderRamp {
    double from, to;
    double At(int sample, int count) const { return from + (to - from) * sample / count; }
};

/// A volume and a balance that both may move. A balance to one side takes the other side's signal along.
class VocoderOutputStage {
public:
    /// `count` is the length of the block.
    VocoderOutputStage(VocoderRamp volume, VocoderRamp panorama, int count)
        : gain_(volume.from * volume.from), gainStep_((volume.to * volume.to - gain_) / count),
          pan_(panorama.from), panStep_((panorama.to - pan_) / count) {}

    bool IsSilent() const { return gain_ == 0.0 && gainStep_ == 0.0; }

    /// Samples from position `first` of the block on, added to `out` or put in their place (`in` may be `out`
    /// then). Only stereo has a balance.
    template<bool add>
    void Apply(const float* const* in, float* const* out, int channels, int first, int count) const {
        for (int i = 0; i < count; ++i) {
            const float gain = float(gain_ + (first + i) * gainStep_);
            const float pan = float(pan_ + (first + i) * panStep_);
            float left = in[0][i] * gain;
            if (channels == 2) {
                const float right = in[1][i] * gain;
                const float toRight = pan > 0.0f ? pan : 0.0f, toLeft = pan < 0.0f ? -pan : 0.0f;
                out[1][i] = (add ? out[1][i] : 0.0f) + (right * (1.0f - toLeft) + left * toRight);
                left = left * (1.0f - toRight) + right * toLeft;
            }
            out[0][i] = (add ? out[0][i] : 0.0f) + left;
            for (int c = channels == 2 ? 2 : 1; c < channels; ++c)
                out[c][i] = (add ? out[c][i] : 0.0f) + in[c][i] * gain;
        }
    }

private:
    double gain_, gainStep_, pan_, panStep_;
};
