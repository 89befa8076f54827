#pragma once

#include "io/stream.h"

/// Bytes in memory, up to 2 GiB, that grow as they are written.
///
/// The bytes lie in a buffer that may be shared: taking it out of the stream or putting one in copies
/// nothing, and a stream never changes bytes that somebody else can see, but makes itself a copy first.
class TwMemoryStream : public TwStream {
public:
    TwMemoryStream() { Clear(); }
    /// As after `AttachExternal`.
    TwMemoryStream(const void* data, int size) { AttachExternal(data, size); }

    void Clear();
    /// Reads memory of the caller, who keeps it as long as the stream uses it.
    void AttachExternal(const void* data, int size);
    void AttachBuffer(TwSharedPtr<TwByteBuffer> buffer);

    /// May be longer than the content until `Compact` has been called.
    const TwSharedPtr<TwByteBuffer>& GetBuffer() const { return buffer_; }
    const uint8_t* GetData() const { return buffer_->Data(); }
    /// The byte that is read next. Valid until the stream is written to.
    const uint8_t* GetCurrentPointer() { return GetData() + position_; }
    /// Trims the buffer to the content, before it is handed out.
    void Compact();

    void Write(const uint8_t* data, int size) override;
    int Read(uint8_t* buffer, int size) override;
    int ReadLine(char* buffer, int size) override;
    /// Positions outside the content are moved to its nearer end.
    void Seek(int64_t offset, int origin) override;
    int64_t GetPosition() override { return position_; }
    void Flush() override {}
    bool IsEnd() override { return position_ >= size_; }
    int64_t GetSize() override { return size_; }

private:
    void Reserve(int64_t capacity);

    TwSharedPtr<TwByteBuffer> buffer_;
    int size_ = 0;
    int position_ = 0;
};
