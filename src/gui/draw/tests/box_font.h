#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

// A TrueType font whose characters are all boxes, so that tests know their pixels: at a size of 20 a space is
// 5 pixels wide, any other character 10, of which the box fills the first 8, standing 10 pixels high on the
// baseline. That lies 16 pixels below the top of a line of 20. It has ASCII and U+1F600.
inline std::vector<uint8_t> MakeBoxFont(const std::string& family, const std::string& style,
                                        int styleFlags = 0) {
    using Bytes = std::vector<uint8_t>;
    const auto words = [](std::initializer_list<int> values) {
        Bytes bytes;
        for (int value : values) bytes.push_back(uint8_t(value >> 8)), bytes.push_back(uint8_t(value));
        return bytes;
    };
    const auto append = [](Bytes& to, const Bytes& what) { to.insert(to.end(), what.begin(), what.end()); };
    constexpr int em = 1000;

    // From, to, glyph: the space, the rest of ASCII, and U+1F600.
    const Bytes mapping = words({0, 1,  3, 10, 0, 12, 13, 0,   0, 16 + 3 * 12, 0, 0,      0, 3,      0, 32,
                                 0, 32, 0, 1,  0, 33, 0,  126, 0, 2,           1, 0xF600, 1, 0xF600, 0, 2});
    const Bytes box = words({1, 0, 0, 400, 500, 3, 0, 0x0101, 0x0101, 0, 0, 400, 0, 0, 500, 0, -500});

    Bytes names = words({0, 2, 6 + 2 * 12});
    int offset = 0;
    for (const auto& [id, text] : {std::pair{1, family}, {2, style}}) {
        const int length = int(text.size()) * 2;
        append(names, words({3, 1, 0x409, id, length, offset}));
        offset += length;
    }
    for (char c : family + style) append(names, words({c}));

    const std::pair<const char*, Bytes> tables[] = {
        {"cmap", mapping},
        {"glyf", box},
        {"head", words({1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5, 0,          em, 0, 0, 0, 0,
                        0, 0, 0, 0, 0, 0, 400,    500,    styleFlags, 8,  2, 0, 0})},
        {"hhea", words({1, 0, 800, -200, 0, 500, 0, 0, 400, 1, 0, 0, 0, 0, 0, 0, 0, 3})},
        {"hmtx", words({500, 0, 250, 0, 500, 0})},
        {"loca", words({0, 0, 0, int(box.size()) / 2})},
        {"maxp", words({1, 0, 3, 4, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0})},
        {"name", names},
    };
    Bytes font = words({1, 0, int(std::size(tables)), 128, 3, 0}), content;
    const size_t start = font.size() + 16 * std::size(tables);
    for (const auto& [tag, table] : tables) {
        font.insert(font.end(), tag, tag + 4);
        const int at = int(start + content.size()), size = int(table.size());
        append(font, words({0, 0, at >> 16, at, size >> 16, size}));
        append(content, table);
        content.resize((content.size() + 3) & ~size_t(3));
    }
    append(font, content);
    return font;
}
