#pragma once

#include "io/stream.h"

class TwXMLItem;

/// Bytes as hexadecimal digits in another stream, which stays the caller's. Writes upper case, reads both.
class TwHexaStream : public TwStream {
public:
    explicit TwHexaStream(TwStream* target) : target_(target) {}

    void Write(const uint8_t* data, int size) override;
    int Read(uint8_t* buffer, int size) override;
    // Positions and sizes count bytes, not digits.
    void Seek(int64_t offset, int origin) override { target_->Seek(2 * offset, origin); }
    int64_t GetPosition() override { return target_->GetPosition() / 2; }
    int64_t GetSize() override { return target_->GetSize() / 2; }
    void Flush() override { target_->Flush(); }
    bool IsEnd() override { return target_->IsEnd(); }
    bool IsOpen() override { return target_ != nullptr; }

private:
    static constexpr int PieceSize = 128;

    TwStream* target_;
};

/// Sets the item's text to all that the source holds, in hexadecimal digits.
void EncodeHexText(TwXMLItem& item, TwStream& source, bool compress);

/// Loads a document that another one carries as hexadecimal text.
void ParseHexEncodedItem(const TwXMLItem& source, TwXMLItem& target, bool compressed);
