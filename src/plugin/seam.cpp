#include "plugin/seam.h"

#include <algorithm>
#include <cstring>

void TwSeam::BeginBlock(bool sounds) {
    if (forgotten_.exchange(false)) {
        hasSounded_ = broken_ = false;
        left_ = 0;
    }
    const bool breaks = broken_.exchange(false) || sounds != sounded_;
    sounded_ = sounds;
    if (breaks && hasSounded_) {
        // Turned round in its last sample, the sound goes on without a corner.
        for (int c = 0; c < Channels; ++c) {
            const float last = heard_[c][Length - 1];
            for (int i = 0; i < Length; ++i) tail_[c][i] = 2 * last - heard_[c][std::max(Length - 2 - i, 0)];
        }
        left_ = Length;
    }
    hasSounded_ |= sounds;
}

void TwSeam::Join(int channel, float* sound, int count) {
    for (int i = 0; i < std::min(count, left_); ++i) {
        const float t = float(left_ - i) / Length, share = t * t * (3.0f - 2.0f * t);
        sound[i] += share * (tail_[channel][Length - left_ + i] - sound[i]);
    }
    float* const heard = heard_[channel];
    const int kept = std::max(Length - count, 0);
    std::memmove(heard, heard + Length - kept, kept * sizeof(float));
    std::copy(sound + count - (Length - kept), sound + count, heard + kept);
}

void TwSeam::EndBlock(int count) { left_ = std::max(left_ - count, 0); }
