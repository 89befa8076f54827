#pragma once

#include "dsp/audiofile/mpeg/byte_source.h"

namespace mpeg {

/// One of the streams in an MPEG-1 or MPEG-2 system stream, where it comes in packets among others. The
/// caller owns the source and keeps it as long as this is read.
class SystemStreamSplitter : public ByteSource {
public:
    static constexpr uint8_t FirstAudioStream = 0xC0;

    SystemStreamSplitter(ByteSource& source, uint8_t stream) : source_(source), stream_(stream) {}

    /// Once, before all else. False when there is no such stream.
    bool Open() { return FindPacket(); }
    int Read(uint8_t* buffer, int size) override;

private:
    bool FindPacket();
    void SkipPacketHeader();
    int ReadByte();
    void Skip(int count);

    ByteSource& source_;
    uint8_t stream_;
    int left_ = 0; // bytes of the packet
};

} // namespace mpeg
