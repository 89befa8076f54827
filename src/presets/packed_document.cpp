#include "presets/packed_document.h"

#include "core/exception.h"
#include "io/memory_stream.h"
#include "io/zlib_stream.h"

#include <algorithm>

void LoadPackedDocument(TwStream& source, TwXMLItem& document) {
    constexpr int64_t MaxSize = 32 << 20;
    constexpr int64_t MaxElements = 200'000; // each takes some 200 bytes, and only 4 in the document

    TwZLibStream inflated;
    inflated.Open(&source, false);
    TwMemoryStream markup;
    int64_t elements = 0;
    uint8_t piece[4096];
    for (int count; (count = inflated.Read(piece, sizeof piece)) > 0;) {
        elements += std::count(piece, piece + count, '<');
        if (markup.GetSize() + count > MaxSize || elements > 2 * MaxElements)
            throw TwException({}, Translate("Invalid file contents. ") + "The document is too large.", 256);
        markup.Write(piece, count);
    }
    markup.Seek(0, TwStream::FromStart);
    if (!document.Parse(markup))
        throw TwException(Translate("Source compressed stream has invalid content."));
}
