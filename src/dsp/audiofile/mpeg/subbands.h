#pragma once

namespace mpeg {

/// What every layer decodes a frame to: for each channel up to 36 time steps of 32 frequency bands. The bands
/// together give 32 samples a step.
struct Subbands {
    static constexpr int Bands = 32;

    float values[2][36][Bands];
    int steps;
};

} // namespace mpeg
