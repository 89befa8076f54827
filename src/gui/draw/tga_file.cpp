#include "core/exception.h"
#include "gui/draw/bitmap.h"
#include "io/stream.h"

namespace {

void ReadAll(TwStream& stream, uint8_t* out, int size) {
    if (stream.Read(out, size) != size) TwStream::ThrowReadError();
}

TwColor ToColor(const uint8_t* bytes, int size) {
    switch (size) {
    case 1: return {bytes[0], bytes[0], bytes[0], 255};
    case 2: {
        const int v = bytes[0] | bytes[1] << 8;
        const auto channel = [v](int shift) { return uint8_t((v >> shift & 31) << 3); };
        return {channel(0), channel(5), channel(10), uint8_t(v & 0x8000 ? 128 : 0)};
    }
    case 3: return {bytes[0], bytes[1], bytes[2], 255};
    default: return {bytes[0], bytes[1], bytes[2], bytes[3]};
    }
}

/// Calls `put(index, bytes)` for every pixel in the order of the file.
template<class Put> void ReadPixels(TwStream& stream, bool packed, int count, int size, const Put& put) {
    constexpr int MaxPacket = 128;
    uint8_t bytes[MaxPacket * 4];
    for (int i = 0; i < count;) {
        int length = MaxPacket;
        bool isRun = false;
        if (packed) {
            uint8_t header;
            ReadAll(stream, &header, 1);
            isRun = header & 128;
            length = (header & 127) + 1;
        }
        length = std::min(length, count - i);
        ReadAll(stream, bytes, (isRun ? 1 : length) * size);
        for (int k = 0; k < length; ++k) put(i++, bytes + (isRun ? 0 : k * size));
    }
}

} // namespace

void TwBitmap::LoadTGA(TwStream& stream, bool surface) {
    Free();
    uint8_t header[18];
    if (stream.Read(header, sizeof header) != sizeof header) ThrowInvalidFile("No TGA header present.");
    const auto word = [&](int offset) { return header[offset] | header[offset + 1] << 8; };
    const bool hasPalette = header[1] != 0;
    const bool packed = header[2] & 8;
    const int paletteLength = word(5), paletteBits = header[7], bits = header[16];
    const int width = int16_t(word(12)), height = int16_t(word(14));
    stream.Seek(header[0], TwStream::FromCurrent);

    if (hasPalette && (paletteLength > 256 || (paletteBits != 24 && paletteBits != 32)))
        ThrowInvalidFile("Invalid TGA header.");
    if (width < 1 || height < 1) return;
    if ((!hasPalette && bits != 8 && bits != 16 && bits != 24 && bits != 32) || !IsSizeAllowed(width, height))
        ThrowInvalidFile("Invalid TGA header.");

    TwBitmap loaded;
    if (hasPalette) {
        TwColor palette[256] = {};
        ReadPixels(stream, false, paletteLength, paletteBits / 8,
                   [&](int i, const uint8_t* bytes) { palette[i] = ToColor(bytes, paletteBits / 8); });
        loaded.CreateIndexed({width, height}, palette);
        ReadPixels(stream, packed, width * height, 1,
                   [&](int i, const uint8_t* bytes) { loaded.indices_[i] = *bytes; });
    } else {
        loaded.Create({width, height}, surface);
        ReadPixels(stream, packed, width * height, bits / 8,
                   [&](int i, const uint8_t* bytes) { loaded.pixels_[i] = ToColor(bytes, bits / 8); });
    }
    if (!(header[17] & 32)) loaded.FlipVertical();
    *this = std::move(loaded);
}
