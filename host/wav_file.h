#pragma once

#include "files.h"

namespace host {

/// Sound in memory: one vector a channel, all of one length, full scale at 1.
struct Sound {
    int rate = 44100;
    std::vector<std::vector<float>> channels;

    size_t frames() const { return channels.empty() ? 0 : channels[0].size(); }
};

enum class SampleFormat { int16, int24, int32, float32 };

/// Reads whole and floating-point samples of 16 to 32 bits; throws Error for anything else.
Sound readWav(const std::filesystem::path& path);

/// The whole-number formats cut what exceeds full scale; answers how many samples that were.
size_t writeWav(const std::filesystem::path& path, const Sound& sound, SampleFormat format);

} // namespace host
