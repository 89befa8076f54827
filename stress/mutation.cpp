#include "mutation.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

using namespace std::literals;
using host::Bytes;

namespace {

constexpr std::string_view kTokens[] = {"<"sv,
                                        ">"sv,
                                        "</"sv,
                                        "/>"sv,
                                        "\""sv,
                                        "="sv,
                                        "!"sv,
                                        "<!--"sv,
                                        "-->"sv,
                                        "<![CDATA["sv,
                                        "]]>"sv,
                                        "&amp;"sv,
                                        "&#10;"sv,
                                        "&"sv,
                                        "?"sv,
                                        "\n"sv,
                                        " "sv,
                                        "\r"sv,
                                        "\xEF\xBB\xBF"sv,
                                        "\xED\xA0\x80"sv,
                                        "encoding=\"utf-16\""sv,
                                        "<a>"sv,
                                        "</a>"sv,
                                        "\x78\xDA"sv,
                                        "\0"sv,
                                        "\0\0\0\0"sv,
                                        "\xFF\xFF\xFF\xFF"sv,
                                        "\xFF\xFF\xFF\x7F"sv};

constexpr std::string_view kValues[] = {
    ""sv,      "0"sv,          "-1"sv,          "1"sv,     "2"sv,
    "33"sv,    "1000"sv,       "65536"sv,       "1e-30"sv, "1e30"sv,
    "1e308"sv, "-1e308"sv,     "nan"sv,         "inf"sv,   "0.5"sv,
    "-0.5"sv,  "2147483647"sv, "-2147483648"sv, "x"sv,     "999999999999999999999"sv};

template<size_t size> std::string_view any(const std::string_view (&list)[size], Random& random) {
    return list[random() % size];
}

} // namespace

void mutate(Bytes& data, Random& random) {
    const auto place = [&] { return data.begin() + long(random() % (data.size() + 1)); };
    const auto insert = [&](const auto& content) { data.insert(place(), content.begin(), content.end()); };
    for (int i = random() % 10 == 0 ? 50 : random() % 6; i > 0; --i) {
        switch (random() % 16) {
        case 0: insert(any(kTokens, random)); break;
        case 1: data.insert(place(), uint8_t(random())); break;
        case 2: {
            const auto start = place();
            data.erase(start, start + std::min<long>(random() % 4, data.end() - start));
            break;
        }
        case 3:
            if (random() % 4 == 0) data.resize(random() % (data.size() + 1));
            break;
        case 4: {
            const auto start = place();
            insert(Bytes(start, start + std::min<long>(random() % 64, data.end() - start)));
            break;
        }
        case 5:
        case 6:
            if (!data.empty()) data[random() % data.size()] ^= uint8_t(1 << random() % 8);
            break;
        default: { // another value for an attribute
            const auto start = std::find(place(), data.end(), '"');
            if (start == data.end()) break;
            const auto end = std::find(start + 1, data.end(), '"');
            const std::string_view value = any(kValues, random);
            data.insert(data.erase(start + 1, end), value.begin(), value.end());
        }
        }
    }
}

void require(bool condition, const char* what) {
    if (condition) return;
    std::fprintf(stderr, "%s\n", what);
    std::abort();
}
