#include "io/code_pages.h"

#include "io/codec_template.h"

#include <array>
#include <utility>

namespace TwEncoding {
namespace {

struct TableCoding {
    static constexpr bool ExtendsAscii = true;
    TwString GetName() const { return TwString::Literal(page->names[0]); }

    using Decoder = TableCoding;
    using Encoder = TableCoding;
    static bool IsIdle() { return true; }
    int Put(uint8_t byte, char16_t* out) const {
        *out = page->Decode(byte);
        return 1;
    }
    int Put(char16_t c, uint8_t* out) const {
        const size_t found = page->characters.find(c);
        *out = uint8_t(c < page->GetFirst() ? c : page->GetFirst() + found);
        return c < page->GetFirst() || found != page->characters.npos;
    }

    const TwCodePage* page;
};

using TableCodec = CodecOf<TableCoding>;

template<size_t... Index>
constexpr std::array<TableCodec, CodePageCount> MakeCodecs(std::index_sequence<Index...>) {
    return {TableCodec(TableCoding{&CodePages[Index]})...};
}

constexpr auto Codecs = MakeCodecs(std::make_index_sequence<CodePageCount>());

} // namespace

const Codec* FindCodePage(const TwString& name) {
    for (int i = 0; i < CodePageCount; ++i)
        for (const char* known : CodePages[i].names)
            if (known && CompareNoCase(name, TwString::Literal(known)) == 0) return &Codecs[i];
    return nullptr;
}

} // namespace TwEncoding
