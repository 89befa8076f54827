#pragma once

#include <cstdint>

namespace mpeg {

/// Where encoded bytes come from: a file, a part of one, memory. They are read once, from front to back.
class ByteSource {
public:
    virtual ~ByteSource() = default;
    /// Gives fewer bytes than asked for only at the end. What it throws passes through the decoder.
    virtual int Read(uint8_t* buffer, int size) = 0;
};

} // namespace mpeg
