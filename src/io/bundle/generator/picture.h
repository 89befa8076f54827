#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

struct Point {
    double x, y;
};

struct Color {
    uint8_t red, green, blue, alpha = 255;
};

/// A small picture on which smooth shapes are painted. Coordinates are in pixels, y goes down.
class Picture {
public:
    Picture(int width, int height) : width(width), height(height), pixels_(width * height) {}

    void Disc(Point middle, double radius, Color color);
    /// Lines from point to point with round ends.
    void Stroke(const std::vector<Point>& points, double lineWidth, Color color);
    /// Letters M, S, B and digits, as strokes within a box.
    void Letter(char letter, Point topLeft, double letterWidth, double letterHeight, double lineWidth,
                Color color);

    /// An uncompressed TGA image with 32 bits a pixel.
    std::vector<uint8_t> ToTga(bool withFooter) const;

    const int width, height;

private:
    struct Pixel {
        double red = 0, green = 0, blue = 0, alpha = 0; // colours multiplied by alpha
    };

    /// `distance` gives the distance of a point from the edge of the shape, negative inside.
    template<class Distance> void Paint(const Distance& distance, Color color);

    std::vector<Pixel> pixels_;
};
