// Feeds changed and random bytes to everything that reads foreign data: io_fuzz [RUNS [FIRST]]
//
// Each run depends on its number only, so a failure comes back with `io_fuzz 1 NUMBER`. The sanitizers find
// what this program does not look for itself.

#include "core/exception.h"
#include "io/markup_parser.h"
#include "io/resources.h"
#include "io/tests/content.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <random>
#include <string>
#include <vector>

namespace {

using Random = std::mt19937;

std::vector<std::string> MakeSamples() {
    std::vector<std::string> samples = {"",
                                        "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<a><!-- x --><b c=1 "
                                        "d=\"2\ne\"/> text <![CDATA[ < ]]></a>",
                                        "<?xml encoding=\"utf-16\"?>\n<a b=\"c\">\n</a>\n"};
    TwXMLItem solution("solution");
    TwXMLItem* resources = solution.AddSubItem("resources");
    TwXMLItem* item = resources;
    for (int i = 0; i < 4; ++i) {
        item = item->AddSubItem("resource");
        item->SetAttribute("id", u"\u00E9\u20AC\U0001F600<&>\"'\n");
        item->SetIntAttribute("offset", 4 * i);
        item->SetIntAttribute("size", 4);
        item->SetIntAttribute("compressed", i & 1);
        item->text =
            "78DA4B4C4A0600024D0127 &#10; and some words that fill more than one line of the indented layout";
    }
    samples.push_back(Write(solution, true));
    samples.push_back(Write(solution, false));

    TwMemoryStream stream;
    solution.SaveCompressed(stream);
    samples.push_back(Content(stream));
    const auto bundle = [](const std::string& document) {
        std::string header(12, 0);
        header[4] = static_cast<char>(document.size());
        header[5] = static_cast<char>(document.size() >> 8);
        header[8] = 16;
        return header + document + "0123456789ABCDEF";
    };
    samples.push_back(bundle(Write(solution, true)));
    samples.push_back(bundle(Content(stream)));
    return samples;
}

void Mutate(std::string& data, Random& random) {
    static const std::string tokens[] = {"<",
                                         ">",
                                         "</",
                                         "/>",
                                         "\"",
                                         "=",
                                         "!",
                                         "<!--",
                                         "-->",
                                         "<![CDATA[",
                                         "]]>",
                                         "&amp;",
                                         "&#10;",
                                         "&",
                                         "?",
                                         "\n",
                                         " ",
                                         "\r",
                                         "-1",
                                         "\xEF\xBB\xBF",
                                         "\xED\xA0\x80",
                                         "encoding=\"utf-16\"",
                                         "<a>",
                                         "</a>",
                                         "999999999999999999999",
                                         "\x78\xDA",
                                         std::string(1, '\0')};
    const auto place = [&] { return random() % (data.size() + 1); };
    for (int i = random() % 6; i > 0; --i) {
        switch (random() % 6) {
        case 0: data.insert(place(), tokens[random() % std::size(tokens)]); break;
        case 1: data.insert(place(), 1, static_cast<char>(random())); break;
        case 2: data.erase(place(), random() % 4); break;
        case 3: data.resize(place()); break;
        case 4: data.insert(place(), data.substr(place(), random() % 64)); break;
        default:
            if (!data.empty()) data[random() % data.size()] ^= 1 << random() % 8;
        }
    }
}

/// Some documents cannot come back as they are: their characters have no UTF-8 form, or attributes have the
/// same name.
bool IsPlain(const TwXMLItem& item) {
    const auto plain = [](const TwString& text) {
        for (int i = 0; i < text.Length(); ++i)
            if (text[i] >= 0xD800 || text[i] == '\r') return false;
        return true;
    };
    if (!plain(item.name) || !plain(item.text)) return false;
    const auto& attributes = item.GetAttributes();
    for (int i = 0; i < attributes.Count(); ++i) {
        if (!plain(attributes[i]->name) || !plain(attributes[i]->value)) return false;
        if (i > 0 && CompareNoCase(attributes[i - 1]->name, attributes[i]->name) == 0) return false;
    }
    return std::all_of(item.GetSubItems().begin(), item.GetSubItems().end(),
                       [](const TwXMLItem* subItem) { return IsPlain(*subItem); });
}

void Require(bool condition, const char* what) {
    if (condition) return;
    std::fprintf(stderr, "%s\n", what);
    std::abort();
}

template<class Function> bool Try(const Function& function) {
    try {
        function();
        return true;
    } catch (const TwException&) {
        return false;
    }
}

void Run(std::string data) {
    TwMemoryStream stream;
    const auto attach = [&](const std::string& bytes) {
        stream.AttachExternal(bytes.data(), static_cast<int>(bytes.size()));
    };

    TwXMLItem item, again;
    attach(data);
    const bool loaded = Try([&] { item.LoadCompressed(stream); });
    if (loaded && IsPlain(item)) {
        for (const bool compact : {false, true}) {
            const std::string written = Write(item, compact);
            attach(written);
            Require(Try([&] { again.Parse(stream); }), "A document that was written does not load.");
            Require(Write(again, compact) == written, "A document has changed by saving and loading.");
        }
    }
    uint8_t bytes[64];
    for (const bool compressed : {false, true}) {
        again.text = TwString::FromUtf8(data);
        Try([&] { again.GetHexText(bytes, sizeof bytes, compressed); });
        again.text = item.text;
        Try([&] { again.GetHexText(bytes, 3, compressed); });
    }

    struct Reader : TwMLParser {
        bool OnElement(const TwString&, TwList<TwAttribute, 2>&, bool) override { return false; }
        bool OnText(const TwString&) override { return false; }
    } reader;
    TwMLParser::Source text(TwString::FromUtf8(data));
    Try([&] { reader.Parse(text); });

    TwResourceSolution resources;
    for (const bool inPlace : {false, true}) {
        attach(data);
        if (!Try([&] { inPlace ? resources.LoadFromMemory(stream) : resources.Load(stream); })) continue;
        for (const TwResourceSolution::Entry* entry : resources.GetEntries())
            Try([&] {
                const auto content = resources.Open(entry->id);
                while (content->Read(bytes, sizeof bytes) > 0) {
                }
            });
    }
}

} // namespace

int main(int count, char** arguments) {
    const unsigned runs = count > 1 ? std::strtoul(arguments[1], nullptr, 10) : 100'000;
    const unsigned first = count > 2 ? std::strtoul(arguments[2], nullptr, 10) : 0;
    const std::vector<std::string> samples = MakeSamples();
    for (unsigned run = first; run - first < runs; ++run) {
        if (run % 10'000 == 0) std::fprintf(stderr, "run %u\n", run);
        Random random(run);
        std::string data = samples[random() % samples.size()];
        Mutate(data, random);
        Run(std::move(data));
    }
    std::printf("%u runs\n", runs);
    return 0;
}
