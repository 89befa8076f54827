#pragma once

#include "dsp/audiofile/audio_sample.h"
#include "io/stream.h"

// One reader for each format, from the stream's current position on. They throw `TwException`; the sample's
// content is undefined then. What a file says about its sizes is checked before memory is taken for them.
void ReadWAV(TwAudioSample& sample, TwStream& stream);
void ReadAIFF(TwAudioSample& sample, TwStream& stream);
void ReadTAF(TwAudioSample& sample, TwStream& stream);
void ReadFLAC(TwAudioSample& sample, TwStream& stream);
void ReadMPEG(TwAudioSample& sample, TwStream& stream);

/// Compressed files of a few bytes may unfold to any length, and 2 GB of small samples take 10 GB. This many
/// values, all channels together, are 100 minutes of stereo.
inline constexpr int64_t MaxDecodedValues = int64_t{1} << 29;
/// No file has as many chunks, but where a recording broke off, gigabytes of zeros look like empty ones.
inline constexpr int MaxChunks = 1 << 16;
