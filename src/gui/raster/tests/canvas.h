#pragma once

#include "gui/raster/pixels.h"

#include <ostream>
#include <random>
#include <string>
#include <vector>

inline void PrintTo(TwColor c, std::ostream* out) {
    *out << "(" << int(c.blue) << " " << int(c.green) << " " << int(c.red) << " " << int(c.alpha) << ")";
}

// An image for tests, inside a larger one that shows whether anything was written beside it.
struct Canvas {
    static constexpr int margin = 3;
    int width, height;
    std::vector<TwColor> memory;
    TwPixels view;

    Canvas(int w, int h, bool surface = false)
        : width(w), height(h), memory(size_t(w + 2 * margin) * (h + 2 * margin)),
          view{memory.data() + margin * (w + 2 * margin) + margin,
               w + 2 * margin,
               w,
               h,
               {0, 0, w - 1, h - 1},
               surface} {}
    Canvas(const Canvas& other) : Canvas(other.width, other.height, other.view.surface) {
        memory = other.memory;
    }

    void Noise(unsigned seed) {
        std::mt19937 random(seed);
        for (TwColor& c : memory) {
            const unsigned v = random();
            c = {uint8_t(v), uint8_t(v >> 8), uint8_t(v >> 16), uint8_t(v % 3 ? v >> 24 : v % 2 * 255)};
        }
    }

    TwColor At(int x, int y) const { return view.Row(y)[x]; }

    // The strength of every pixel that was painted with `ink` by Copy, and a dot for the others.
    static constexpr TwColor ink{1, 2, 3, 255};
    std::string Coverage() const {
        std::string text;
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x) {
                if (x) text += ' ';
                text += At(x, y).blue ? std::to_string(At(x, y).alpha) : ".";
            }
            text += '\n';
        }
        return text;
    }
};
