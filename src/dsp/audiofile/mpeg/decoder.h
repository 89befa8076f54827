// MPEG audio, decoded without anything else of this system. A frame (frame.h) becomes frequency bands
// (layer3.h, layer12.h) and these become sound (synthesis.h); system_stream.h finds the audio among video.
#pragma once

#include "dsp/audiofile/mpeg/frame.h"
#include "dsp/audiofile/mpeg/layer3.h"
#include "dsp/audiofile/mpeg/synthesis.h"

#include <cstddef>
#include <vector>

namespace mpeg {

/// Decodes MPEG audio, layers I to III, to 16-bit samples.
///
///     AudioDecoder decoder(source);
///     if (decoder.Open()) while (int count = decoder.Read(buffer, size)) ...
///
/// Tags are skipped and damaged frames become silence. The sound comes with the delay that the encoder gave
/// it. The caller owns the source and keeps it as long as the decoder reads.
class AudioDecoder {
public:
    explicit AudioDecoder(ByteSource& source) : reader_(source) {}

    /// Once, before all else. False when there is no MPEG audio in the source.
    bool Open();
    int GetSampleRate() const { return frame_.header.sampleRate; }
    /// 1 or 2, for the whole stream.
    int GetChannels() const { return frame_.header.channels; }
    /// Stores up to `count` values, the channels in turn, and returns how many; fewer only at the end.
    int Read(int16_t* samples, int count);

private:
    void DecodeFrame();

    FrameReader reader_;
    Frame frame_;
    LayerThree layerThree_;
    SynthesisFilter synthesis_[2];
    std::vector<int16_t> decoded_;
    size_t next_ = 0; // in `decoded_`
};

} // namespace mpeg
