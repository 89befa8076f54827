#pragma once

#include "io/stream.h"

#include <memory>

struct z_stream_s;

/// Compresses what is written into another stream, or reads what another stream holds compressed (zlib's own
/// format, RFC 1950).
///
///     TwZLibStream stream;
///     stream.Open(&target, true);
///     stream.Write(data, size);
///     stream.Finish(); // without it the data is not complete
///
/// The other stream stays the caller's. Reading throws when the data is damaged or ends too early.
class TwZLibStream : public TwStream {
public:
    /// A few kilobytes can inflate to gigabytes; reading more than this throws.
    static constexpr int64_t MaxInflatedSize = 32 << 20;

    TwZLibStream();
    TwZLibStream(const TwZLibStream&) = delete;
    ~TwZLibStream() override;

    void Open(TwStream* target, bool compress, int qualityPercent = 100);
    /// Throws when `Finish` is still to be called.
    virtual void Close();
    /// Writes the rest of the compressed data.
    virtual void Finish();

    TwStream* GetSubstream() override { return target_; }
    void Write(const uint8_t* data, int size) override;
    int Read(uint8_t* buffer, int size) override;
    /// Uncompressed bytes written or read so far.
    int64_t GetPosition() override { return position_; }
    void Flush() override;
    bool IsEnd() override;

private:
    static constexpr int BufferSize = 4096;

    void Deflate(int mode);
    void Release();

    TwStream* target_ = nullptr;
    bool compress_ = false;
    bool ended_ = false;
    int64_t position_ = 0;
    std::unique_ptr<z_stream_s> state_;
    uint8_t buffer_[BufferSize]; // compressed data that was read, or is to be written
};
