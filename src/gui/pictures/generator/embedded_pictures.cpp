#include "embedded_pictures.h"

#include "core/formatter.h"
#include "gui/draw/font.h"

#include <cmath>
#include <numbers>

TwBitmap DrawLogo(double scale) {
    constexpr int Bars = 16;
    constexpr double Lengths[Bars] = {6.5, 5, 3.5, 2.5, 3.5, 5.5, 4, 2.5, 3.5, 5, 6.5, 4.5, 3, 2.5, 3.5, 5};
    Picture picture(32, 32, scale);
    for (int i = 0; i < Bars; ++i) {
        const double angle = 2 * std::numbers::pi * i / Bars;
        const auto at = [angle](double radius) {
            return Point{16 + radius * std::sin(angle), 16 - radius * std::cos(angle)};
        };
        picture.Fill(Line({at(8), at(8 + Lengths[i])}, 1.9), Rgba(i % 5 == 0 ? 0xF4A92BFF : 0x5FB3ABFF));
    }
    return picture.ToBitmap();
}

namespace {

struct Switch {
    const char* id;
    char16_t letter;
    uint32_t color;
};
constexpr Switch Switches[] = {{"MultiBandMute{0}", u'M', 0xE8705EFF},
                               {"MultiBandSolo{0}", u'S', 0xF4B445FF},
                               {"MultiBandBypass{0}", u'B', 0x7FB8EAFF}};

double Bell(double x, double width) { return std::exp(-std::pow((x - 0.5) / width, 2)); }
double Step(double x, double middle) { return 1 / (1 + std::exp(-16 * (x - middle))); }

// Gain over the frequency, both from 0 to 1.
struct Response {
    const char* id;
    double (*at)(double x);
};
constexpr Response Responses[] = {
    {"Eqbandpass", [](double x) { return 0.9 * Bell(x, 0.2); }},
    {"Eqhighpass", [](double x) { return 0.75 * Step(x, 0.3); }},
    {"Eqhighshelf", [](double x) { return 0.25 + 0.5 * Step(x, 0.5); }},
    {"Eqlowpass", [](double x) { return 0.75 * Step(1 - x, 0.3); }},
    {"Eqlowshelf", [](double x) { return 0.25 + 0.5 * Step(1 - x, 0.5); }},
    {"Eqhighslope", [](double x) { return 0.2 + std::fmax(0, x - 0.35); }},
    {"Eqlowslope", [](double x) { return 0.2 + std::fmax(0, 0.65 - x); }},
    {"Eqnotch", [](double x) { return 0.75 - 0.75 * Bell(x, 0.1); }},
    {"Eqallpass", [](double) { return 0.5; }},
    {"Eqpeak", [](double x) { return 0.25 + 0.65 * Bell(x, 0.15); }},
};

TwBitmap DrawResponse(const Response& response) {
    constexpr double Ground = 14;
    Picture picture(26, 16);
    std::vector<Point> curve;
    for (int i = 0; i <= 44; ++i) curve.push_back({2 + i / 2.0, Ground - 12 * response.at(i / 44.0)});
    std::vector<Point> area = curve;
    area.push_back({24, Ground + 0.5});
    area.push_back({2, Ground + 0.5});
    // The dark edge is for light styles.
    picture.Fill(Line(curve, 3), Rgba(0x1C1E2078));
    picture.Fill(Polygon(area), Rgba(0xE2E7E938));
    picture.Fill(Line(curve, 1.5), Rgba(0xE2E7E9FF));
    return picture.ToBitmap();
}

// The hue is exchanged when the point is used, so it must have one; white stays white.
TwBitmap DrawPoint(TwFont& font, int number) {
    Picture picture(19, 19);
    const Point middle{9.5, 9.5};
    picture.Fill(Disc({9.5, 10}, 9), Rgba(0x00000078), 2);
    picture.Fill(Disc(middle, 8), Rgba(0xD24A4AFF), Rgba(0xB03030FF), 2, 17);
    font.SetSize(number < 10 ? 11 : 10, 0);
    if (number) picture.Write(font, TwString::FromInt32(number), middle, Rgba(0xFFFFFFFF));
    return picture.ToBitmap();
}

} // namespace

std::vector<EmbeddedPicture> DrawEmbeddedPictures(TwFont& font) {
    std::vector<EmbeddedPicture> pictures;
    pictures.push_back({"resource", "logo", DrawLogo(1), true});
    font.SetSize(12, 0);
    for (const auto& [id, letter, color] : Switches)
        for (const int lit : {0, 1}) {
            Picture picture(11, 11);
            picture.Write(font, TwString::FromChar(letter), {5.5, 5.5}, Rgba(lit ? color : 0xE2E7E96E));
            pictures.push_back(
                {"resourceMultiBand", Format(TwString::Literal(id), lit), picture.ToBitmap(), true});
        }
    for (const Response& response : Responses)
        pictures.push_back({"resourceEq", TwString::Literal(response.id), DrawResponse(response), false});
    for (int number = 0; number <= 10; ++number)
        pictures.push_back({"resourceEq", number ? Format("Eqeqpoint{0}", number) : TwString("Eqeqpoint"),
                            DrawPoint(font, number), false});
    return pictures;
}
