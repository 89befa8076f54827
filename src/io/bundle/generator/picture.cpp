#include "picture.h"

#include <algorithm>
#include <cmath>

template<class Distance> void Picture::Paint(const Distance& distance, Color color) {
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const double covered = std::clamp(0.5 - distance(Point{x + 0.5, y + 0.5}), 0.0, 1.0);
            const double alpha = covered * color.alpha / 255;
            Pixel& pixel = pixels_[y * width + x];
            const auto mix = [alpha](double& below, double above) { below += alpha * (above - below); };
            mix(pixel.red, color.red);
            mix(pixel.green, color.green);
            mix(pixel.blue, color.blue);
            mix(pixel.alpha, 1);
        }
    }
}

void Picture::Disc(Point middle, double radius, Color color) {
    Paint([&](Point p) { return std::hypot(p.x - middle.x, p.y - middle.y) - radius; }, color);
}

static double DistanceFromLine(Point p, Point a, Point b) {
    const Point line{b.x - a.x, b.y - a.y};
    const double length = line.x * line.x + line.y * line.y;
    double place = length > 0 ? ((p.x - a.x) * line.x + (p.y - a.y) * line.y) / length : 0;
    place = std::clamp(place, 0.0, 1.0);
    return std::hypot(p.x - a.x - place * line.x, p.y - a.y - place * line.y);
}

void Picture::Stroke(const std::vector<Point>& points, double lineWidth, Color color) {
    Paint(
        [&](Point p) {
            double nearest = 1e9;
            for (size_t i = 1; i < points.size(); ++i)
                nearest = std::min(nearest, DistanceFromLine(p, points[i - 1], points[i]));
            return nearest - lineWidth / 2;
        },
        color);
}

void Picture::Letter(char letter, Point topLeft, double letterWidth, double letterHeight, double lineWidth,
                     Color color) {
    // Corners on a grid of 3 columns and 5 rows, as pairs of digits.
    struct Shape {
        char letter;
        std::string_view corners;
    };
    static constexpr Shape Shapes[] = {
        {'M', "0400122024"},     {'S', "200002222404"}, {'B', "0400102122020223241404"},
        {'0', "0020240400"},     {'1', "011014"},       {'2', "002022020424"},
        {'3', "00202212222404"}, {'4', "0002222024"},   {'5', "200002222404"},
        {'6', "200004242202"},   {'7', "002014"},       {'8', "00202404000222"},
        {'9', "042420000222"}};
    const auto* const shape = std::find_if(std::begin(Shapes), std::end(Shapes),
                                           [&](const Shape& s) { return s.letter == letter; });
    std::vector<Point> points;
    for (size_t i = 0; i < shape->corners.size(); i += 2)
        points.push_back({topLeft.x + (shape->corners[i] - '0') * letterWidth / 2,
                          topLeft.y + (shape->corners[i + 1] - '0') * letterHeight / 4});
    Stroke(points, lineWidth, color);
}

std::vector<uint8_t> Picture::ToTga(bool withFooter) const {
    constexpr uint8_t TrueColor = 2, Bits = 32, AlphaBits = 8, TopToBottom = 0x20;
    std::vector<uint8_t> bytes(18);
    bytes[2] = TrueColor;
    bytes[12] = static_cast<uint8_t>(width);
    bytes[14] = static_cast<uint8_t>(height);
    bytes[16] = Bits;
    bytes[17] = AlphaBits | TopToBottom;
    for (const Pixel& pixel : pixels_) {
        const double scale = pixel.alpha > 0 ? 1 / pixel.alpha : 0;
        for (const double value :
             {pixel.blue * scale, pixel.green * scale, pixel.red * scale, pixel.alpha * 255})
            bytes.push_back(static_cast<uint8_t>(std::clamp(std::lround(value), 0L, 255L)));
    }
    if (withFooter) {
        constexpr std::string_view Signature = "TRUEVISION-XFILE.";
        bytes.insert(bytes.end(), 8, 0);
        bytes.insert(bytes.end(), Signature.begin(), Signature.end());
        bytes.push_back(0);
    }
    return bytes;
}
