#pragma once

#include "dsp/audiofile/mpeg/subbands.h"

namespace mpeg {

/// Turns the frequency bands of one channel back into sound.
class SynthesisFilter {
public:
    /// One time step: 32 samples.
    void Process(const float (&bands)[Subbands::Bands], float* out);

private:
    static constexpr int Steps = 16;

    float history_[Steps][64] = {};
    int newest_ = 0;
};

} // namespace mpeg
