#pragma once

#include "core/formatter.h"

#include <cstdint>

/// The way back from `TwFormatter`: finds in a text what stands at the placeholders of a format.
///
///     double volume = 0;
///     TwFormatMatcher matcher("{0;.2} dB", "3.14 dB");
///     matcher.ReadDouble(volume);
///     if (matcher.GetMatchedCount() != 1) ... // the text does not fit
///
/// Fields are read in the order of their indices; a reader that finds nothing left changes nothing.
class TwFormatMatcher {
public:
    TwFormatMatcher(const TwString& format, const TwString& text);

    TwFormatMatcher& ReadInt64(int64_t& out);
    /// The shorter ones fail on a field without a number: 0, and the match ends there.
    TwFormatMatcher& ReadInt32(int32_t& out) { return ReadShort(out); }
    TwFormatMatcher& ReadInt16(int16_t& out) { return ReadShort(out); }
    TwFormatMatcher& ReadInt8(uint8_t& out) { return ReadShort(out); }
    TwFormatMatcher& ReadDouble(double& out);
    TwFormatMatcher& ReadFloat(float& out);

    int GetMatchedCount() const { return matched_; }

private:
    struct Field {
        TwString text;
        bool hexadecimal = false;
    };
    template<class T> TwFormatMatcher& ReadShort(T& out);

    Field fields_[TwFormatReader::MaxPlaceholders];
    int matched_ = 0;
    int next_ = 0;
};
