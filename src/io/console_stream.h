#pragma once

#include "io/stream.h"

/// The process's standard input and output, in UTF-8. They stay open: the host uses them, too. Writing never
/// throws: many hosts run without a terminal.
class TwConsoleStream : public TwStream {
public:
    void Write(const uint8_t* data, int size) override;
    int Read(uint8_t* buffer, int size) override;
    /// A line that is longer than the buffer comes in pieces, none of which gives `BufferFull`.
    int ReadLine(char* buffer, int size) override;
    void Flush() override;
};
