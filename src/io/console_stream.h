#pragma once

#include "io/stream.h"

/// The process's standard input and output, in UTF-8. The host uses them, too, so they stay open, and bytes
/// go through the same buffers as the host's. Writing never throws: many hosts run without a terminal.
class TwConsoleStream : public TwStream {
public:
    void Write(const uint8_t* data, int size) override;
    int Read(uint8_t* buffer, int size) override;
    /// A line that is longer than the buffer comes in pieces, none of which gives `BufferFull`.
    int ReadLine(char* buffer, int size) override;
    void Flush() override;
};
