#pragma once

#include "dsp/audiofile/mpeg/byte_source.h"

#include <vector>

namespace mpeg {

/// What the first four bytes of a frame say.
struct FrameHeader {
    enum Version { Mpeg1, Mpeg2, Mpeg25 };
    enum Extension { IntensityStereo = 1, MidSideStereo = 2 }; // of layer III

    Version version = Mpeg1;
    int layer = 0;
    bool hasCrc = false;
    int bitRate = 0; // kbit/s; 0 for free format
    int rateIndex = 0;
    int sampleRate = 0;
    int padding = 0; // bytes
    int channels = 0;
    bool isJoint = false;
    int extension = 0;

    /// False when these bytes start no frame.
    bool Parse(const uint8_t* bytes);
    /// Whether both can be frames of one stream.
    bool Matches(const FrameHeader& other) const;
    /// In bytes, for a stated bit rate.
    int GetFrameSize() const;
    int GetSideInfoSize() const;
    /// Where the content begins.
    int GetContentStart() const { return hasCrc ? 6 : 4; }
};

struct Frame {
    FrameHeader header;
    const uint8_t* data = nullptr;
    int size = 0;

    /// Whether the check sum, if there is one, holds for the content up to `endBit`. Only the part that tells
    /// how to read the rest is protected.
    bool IsIntact(int endBit) const;
};

/// Finds the frames of one stream among tags and damaged places.
class FrameReader {
public:
    explicit FrameReader(ByteSource& source) : source_(source), buffer_(BufferSize) {}

    /// False at the end. The frame's bytes stay until the next call.
    bool Next(Frame& frame);

private:
    static constexpr int BufferSize = 1 << 15;

    int Require(int count);
    void Skip(int64_t count);
    bool SkipTag();
    int FindFrameSize(const FrameHeader& header);
    int FindFreeFormatSize(const FrameHeader& header);
    bool IsFollowed(const FrameHeader& header, int size);
    bool IsSummary(const Frame& frame) const;

    ByteSource& source_;
    std::vector<uint8_t> buffer_;
    int begin_ = 0, end_ = 0;
    int frameSize_ = 0;      // of the frame handed out last
    int freeFormatSize_ = 0; // without padding
    bool isLocked_ = false;  // the last frame ended where the next one should begin
    bool hasStarted_ = false;
    FrameHeader first_;
};

} // namespace mpeg
