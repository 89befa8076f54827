#pragma once

#include "io/stream.h"
#include "platform/file.h"

/// A file on disk.
///
/// What is written is safe only when `Flush` or `Close` has returned: the destructor closes the file, too,
/// but cannot tell when that fails. To replace a document as a whole, use `SaveFile` in io/save_file.h
/// instead.
class TwStdFileStream : public TwStream {
public:
    /// Modes are combined. Writing without `Create` needs an existing file and keeps its content.
    enum Mode { ForReading = 1, ForWriting = 2, Create = 4 };

    TwStdFileStream() = default;
    TwStdFileStream(const TwString& path, int mode) { Open(path, mode); }

    /// An empty path opens the last file again.
    void Open(const TwString& path, int mode);
    virtual void Close();

    void Write(const uint8_t* data, int size) override;
    int Read(uint8_t* buffer, int size) override;
    /// Positions behind the end are allowed.
    void Seek(int64_t offset, int origin) override;
    int64_t GetPosition() override;
    void Flush() override;
    /// Compares with the size that the file had when it was opened.
    bool IsEnd() override;
    /// Cuts the file at the current position.
    void Truncate() override;
    int64_t GetSize() override;
    bool IsOpen() override { return file_.isOpen(); }

    // For whoever else writes files.
    [[noreturn]] static void ThrowCreateError(const TwString& path);
    [[noreturn]] static void ThrowWriteError(const TwString& path);

private:
    void EnsureOpen();

    TwString name_;
    platform::File file_;
    int64_t sizeAtOpen_ = 0;
};
