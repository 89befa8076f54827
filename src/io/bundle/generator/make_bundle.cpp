// Draws the pictures that are part of the program and writes them as C++ source: make_bundle OUTPUT.
#include "picture.h"

#include "core/exception.h"
#include "core/formatter.h"
#include "io/memory_stream.h"
#include "io/xml.h"

#include <cmath>
#include <cstdio>
#include <fstream>
#include <numbers>

namespace {

constexpr Color Light{226, 231, 233}, Green{122, 190, 170}, Amber{239, 175, 61}, Red{224, 92, 74},
    Blue{110, 170, 230}, White{255, 255, 255};

// --- Pictures ----------------------------------------------------------------------------------------------

/// The bands of a spectrum, bent into a ring.
Picture DrawLogo() {
    Picture picture(32, 32);
    constexpr int Bars = 16;
    for (int i = 0; i < Bars; ++i) {
        const double angle = 2 * std::numbers::pi * i / Bars;
        const auto at = [angle](double radius) {
            return Point{16 + radius * std::sin(angle), 16 - radius * std::cos(angle)};
        };
        picture.Stroke({at(6.5), at(11.5 + 2 * std::cos(3 * angle))}, 2.1, i % 4 == 0 ? Amber : Green);
    }
    return picture;
}

Picture DrawBandSwitch(char letter, bool lit, Color color) {
    Picture picture(11, 11);
    const Color dim{Light.red, Light.green, Light.blue, 110};
    picture.Letter(letter, {3, 2}, 5, 7, 1.5, lit ? color : dim);
    return picture;
}

/// A response over the frequency, both from 0 to 1.
Picture DrawResponse(double (*response)(double)) {
    Picture picture(26, 16);
    std::vector<Point> points;
    for (int i = 0; i <= 44; ++i) points.push_back({2 + i / 2.0, 14 - 12 * response(i / 44.0)});
    picture.Stroke(points, 1.6, Light);
    return picture;
}

/// Its hue is exchanged when it is used, so it must have one; white stays white.
Picture DrawPoint(int number) {
    Picture picture(19, 19);
    picture.Disc({9.5, 9.5}, 8.5, {0, 0, 0, 130});
    picture.Disc({9.5, 9.5}, 7.5, {196, 52, 52});
    if (number == 10) {
        picture.Letter('1', {4.5, 6}, 3, 7, 1.4, White);
        picture.Letter('0', {9.5, 6}, 3.5, 7, 1.4, White);
    } else if (number > 0) {
        picture.Letter(static_cast<char>('0' + number), {7.5, 6}, 4, 7, 1.5, White);
    }
    return picture;
}

double Bell(double x, double width) { return std::exp(-std::pow((x - 0.5) / width, 2)); }
double Step(double x, double middle) { return 1 / (1 + std::exp(-16 * (x - middle))); }

struct Response {
    const char* id;
    double (*at)(double x);
};
constexpr Response Responses[] = {
    {"Eqbandpass", [](double x) { return Bell(x, 0.2); }},
    {"Eqhighpass", [](double x) { return 0.8 * Step(x, 0.3); }},
    {"Eqhighshelf", [](double x) { return 0.3 + 0.5 * Step(x, 0.5); }},
    {"Eqlowpass", [](double x) { return 0.8 * Step(1 - x, 0.3); }},
    {"Eqlowshelf", [](double x) { return 0.3 + 0.5 * Step(1 - x, 0.5); }},
    {"Eqhighslope", [](double x) { return 0.2 + std::fmax(0, x - 0.35); }},
    {"Eqlowslope", [](double x) { return 0.2 + std::fmax(0, 0.65 - x); }},
    {"Eqnotch", [](double x) { return 0.8 - 0.8 * Bell(x, 0.1); }},
    {"Eqallpass", [](double) { return 0.5; }},
    {"Eqpeak", [](double x) { return 0.3 + 0.6 * Bell(x, 0.15); }},
};

// --- Bundle ------------------------------------------------------------------------------------------------

class Bundle {
public:
    Bundle() {
        TwXMLItem* style = resources_->AddSubItem("xresource");
        style->SetAttribute("id", "twstyle");
        style->SetAttribute("filename", "twstyle.twrf");
    }

    void Add(const TwString& element, const TwString& id, const Picture& picture, bool withFooter) {
        const std::vector<uint8_t> bytes = picture.ToTga(withFooter);
        TwXMLItem* entry = resources_->AddSubItem(element);
        entry->SetAttribute("id", id);
        entry->SetIntAttribute("offset", static_cast<int>(data_.GetSize()));
        entry->SetIntAttribute("size", static_cast<int>(bytes.size()));
        data_.Write(bytes.data(), static_cast<int>(bytes.size()));
    }

    std::vector<uint8_t> GetBytes() {
        TwMemoryStream document;
        solution_.Write(document, true);
        std::vector<uint8_t> bytes(12);
        for (int i = 0; i < document.GetSize(); ++i)
            if (document.GetData()[i] != '\n') bytes.push_back(document.GetData()[i]);
        StoreLength(&bytes[4], bytes.size() - 12);
        StoreLength(&bytes[8], data_.GetSize());
        bytes.insert(bytes.end(), data_.GetData(), data_.GetData() + data_.GetSize());
        return bytes;
    }

private:
    static void StoreLength(uint8_t* out, size_t length) {
        for (int i = 0; i < 4; ++i) out[i] = static_cast<uint8_t>(length >> 8 * i);
    }

    TwXMLItem solution_{"solution"};
    TwXMLItem* resources_ = solution_.AddSubItem("resources");
    TwMemoryStream data_;
};

std::vector<uint8_t> MakeBundle() {
    Bundle bundle;
    bundle.Add("resource", "logo", DrawLogo(), true);

    struct Switch {
        const char* id;
        char letter;
        Color color;
    };
    for (const auto& [id, letter, color] :
         {Switch{"MultiBandMute{0}", 'M', Red}, Switch{"MultiBandSolo{0}", 'S', Amber},
          Switch{"MultiBandBypass{0}", 'B', Blue}})
        for (const int lit : {0, 1})
            bundle.Add("resourceMultiBand", Format(TwString::Literal(id), lit),
                       DrawBandSwitch(letter, lit, color), true);

    for (const Response& response : Responses)
        bundle.Add("resourceEq", TwString::Literal(response.id), DrawResponse(response.at), false);
    for (int number = 0; number <= 10; ++number)
        bundle.Add("resourceEq", number ? Format("Eqeqpoint{0}", number) : TwString("Eqeqpoint"),
                   DrawPoint(number), false);
    return bundle.GetBytes();
}

} // namespace

int main(int count, char** arguments) {
    if (count != 2) {
        std::fprintf(stderr, "usage: make_bundle OUTPUT\n");
        return 2;
    }
    try {
        const std::vector<uint8_t> bytes = MakeBundle();
        std::ofstream out(arguments[1]);
        out << "extern const int EmbeddedBundleSize;\nconst int EmbeddedBundleSize = " << bytes.size()
            << ";\nextern const unsigned char EmbeddedBundle[];\nconst unsigned char EmbeddedBundle[] = {";
        for (size_t i = 0; i < bytes.size(); ++i) out << (i % 32 ? "" : "\n") << int{bytes[i]} << ',';
        out << "\n};\n";
        out.close();
        if (out) return 0;
        std::fprintf(stderr, "%s could not be written.\n", arguments[1]);
    } catch (const TwException& exception) {
        std::fprintf(stderr, "%s\n", exception.message.ToUtf8().c_str());
    }
    return 1;
}
