#include "text.h"

#include <cstdint>

namespace host {

std::string toUtf8(const char16_t* text, size_t size) {
    std::string out;
    for (size_t i = 0; i < size && text[i]; ++i) {
        uint32_t code = text[i];
        const bool pair = (code & 0xFC00) == 0xD800 && i + 1 < size && (text[i + 1] & 0xFC00) == 0xDC00;
        if (pair) code = 0x10000 + ((code & 0x3FF) << 10 | (text[++i] & 0x3FF));
        if (!pair && (code & 0xF800) == 0xD800) code = 0xFFFD;

        const int following = code < 0x80 ? 0 : code < 0x800 ? 1 : code < 0x10000 ? 2 : 3;
        constexpr uint8_t kLead[] = {0, 0xC0, 0xE0, 0xF0};
        out += char(kLead[following] | code >> (6 * following));
        for (int shift = 6 * (following - 1); shift >= 0; shift -= 6)
            out += char(0x80 | (code >> shift & 0x3F));
    }
    return out;
}

std::u16string toUtf16(std::string_view text) {
    std::u16string out;
    for (size_t i = 0; i < text.size();) {
        const uint8_t lead = uint8_t(text[i++]);
        int following = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : lead >= 0xC0 ? 1 : 0;
        uint32_t code = lead < 0x80 ? lead : following ? lead & (0x3F >> following) : 0xFFFD;
        for (; following && i < text.size(); --following) code = code << 6 | (uint8_t(text[i++]) & 0x3F);
        if (code < 0x10000) {
            out += char16_t(code);
        } else {
            out += char16_t(0xD800 + ((code - 0x10000) >> 10));
            out += char16_t(0xDC00 + (code & 0x3FF));
        }
    }
    return out;
}

} // namespace host
