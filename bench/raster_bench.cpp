// Time of a whole editor, and per pixel of blending and stretching, ours and pixman's in turns.

#include "gui/draw/bitmap_drawer.h"
#include "gui/draw/font.h"
#include "gui/pictures/built_in_style.h"
#include "gui/raster/blits.h"
#include "gui/raster/shapes.h"
#include "io/resources.h"
#include "timing.h"

#include <cstdio>
#include <functional>
#include <string>
#include <vector>

#ifdef HAVE_PIXMAN
#include <pixman.h>
#endif

namespace {

struct Image {
    std::vector<TwColor> memory;
    TwPixels view;

    Image(int width, int height, bool surface)
        : memory(size_t(width) * height),
          view{memory.data(), width, width, height, {0, 0, width - 1, height - 1}, surface} {}
};

// Mixed: every pixel has another alpha. Otherwise like an icon: a disc with a soft rim on transparent ground.
Image Picture(int width, int height, bool mixed) {
    Image image(width, height, false);
    unsigned v = 1;
    for (TwColor& c : image.memory) {
        v = v * 1664525 + 1013904223;
        c = {uint8_t(v >> 8), uint8_t(v >> 16), uint8_t(v >> 24), uint8_t(mixed ? v >> 20 : 0)};
    }
    if (!mixed)
        RasterFillCircle(image.view, {width / 2, height / 2}, std::min(width, height) / 2 - 1,
                         {10, 200, 90, 255}, TwColorOp::Copy);
    return image;
}

#ifdef HAVE_PIXMAN
struct Pixman {
    std::vector<uint32_t> premultiplied;
    pixman_image_t* image;

    explicit Pixman(const Image& from, bool alpha) {
        for (TwColor c : from.memory) {
            const auto times = [&](int channel) { return uint32_t((channel * c.alpha + 127) / 255); };
            premultiplied.push_back(times(c.blue) | times(c.green) << 8 | times(c.red) << 16 |
                                    uint32_t(c.alpha) << 24);
        }
        image = pixman_image_create_bits(alpha ? PIXMAN_a8r8g8b8 : PIXMAN_x8r8g8b8, from.view.width,
                                         from.view.height, premultiplied.data(), from.view.width * 4);
    }
    Pixman(const Pixman&) = delete;
    ~Pixman() { pixman_image_unref(image); }
};
#endif

// The best of many runs, in nanoseconds a pixel; the two take turns so that both see the same machine.
void Compare(const std::string& name, int pixels, const std::function<void()>& ours,
             const std::function<void()>& theirs) {
    double best[2] = {1e9, 1e9};
    const int repeats = std::max(1, 1'000'000 / pixels);
    for (int round = 0; round < 300; ++round)
        for (int side = 0; side < (theirs ? 2 : 1); ++side)
            best[side] = std::min(best[side], 1e9 * MeasureSeconds(repeats, side ? theirs : ours) / pixels);
    std::printf("%-44s %6.2f", name.c_str(), best[0]);
    if (theirs) std::printf("  %6.2f  %5.2f", best[1], best[1] / best[0]);
    std::printf("\n");
}

// A window full of controls, as it is painted when an editor opens: three layers, and on them 200 controls
// with their plates, dials and texts.
void MeasureEditor() {
    constexpr int Width = 1200, Height = 800;
    TwResourceSolution style;
    TwMemoryStream bytes(GetBuiltInStyle().data(), int(GetBuiltInStyle().size()));
    style.LoadFromMemory(bytes);
    TwBitmap dial, plate;
    dial.LoadTGA(*style.Open("dial41"), true);
    plate.LoadTGA(*style.Open("button"), true);
    TwFont font;
    TwMemoryStream* face = style.GetResource("fontregular")->GetMemoryStream();
    font.LoadFromMemory(face->GetData(), int(face->GetSize()));
    font.SetSize(12, 0);

    TwBitmap window({Width, Height}, true);
    TwDrawerToTwBitmap drawer(window);
    using enum TwColorOp;
    constexpr TwColor text{243, 242, 240, 255}, fill{111, 118, 68, 255}, gray{77, 73, 70, 255};
    const auto paint = [&] {
        drawer.FillRectangle({0, 0, Width - 1, Height - 1}, gray, Alphablend);
        drawer.FillRoundRectangle({6, 6, Width - 7, Height - 7}, 3, {88, 84, 81, 255}, Alphablend);
        drawer.FillRoundRectangle({10, 10, Width - 11, Height - 11}, 3, {64, 60, 58, 240}, Alphablend);
        for (int i = 0; i < 200; ++i) {
            const int x = 14 + i % 10 * 117, y = 14 + i / 10 * 38;
            if (i % 2) { // a knob with its name and value
                drawer.BitBlt({x, y, x + 39, y + 39}, dial, {}, 255, Alphablend);
                drawer.FillCircle({x + 20, y + 9}, 3, {61, 175, 239, 255}, Alphablend);
                drawer.AlignedTextOut(&font, {x + 44, y, x + 112, y + 18}, "Whitening", TwTextMiddle, text,
                                      Alphablend);
                drawer.AlignedTextOut(&font, {x + 44, y + 18, x + 112, y + 36}, "+24.0 %", TwTextMiddle, text,
                                      Alphablend);
            } else { // a button or slider with a bar
                drawer.StretchBlt({x, y + 5, x + 111, y + 30}, plate, {5, 5, 18, 18}, 255, Alphablend);
                drawer.FillRoundRectangle({x, y + 5, x + 60, y + 30}, 3, fill, Alphablend);
                drawer.RoundRectangle({x, y + 5, x + 111, y + 30}, 3, {0, 0, 0, 120}, Alphablend);
                drawer.AlignedTextOut(&font, {x, y + 5, x + 111, y + 30}, "Modulator 1",
                                      TwTextCenter | TwTextMiddle | TwTextSingleLine, text, Alphablend);
            }
        }
    };
    std::printf("editor of %d x %d with 200 controls: %.2f ms\n\n", Width, Height,
                1e3 * BestSeconds(100, 1, paint));
}

} // namespace

int main() {
    MeasureEditor();
    std::printf("%-44s %6s  %6s  %5s\n", "ns a pixel", "ours", "pixman", "ratio");
    using enum TwColorOp;
    for (auto [width, height] : {std::pair{48, 48}, {256, 256}, {1200, 800}}) {
        const std::string size = " " + std::to_string(width) + " x " + std::to_string(height);
        const TwRect all{0, 0, width - 1, height - 1};
        const int pixels = width * height;
        Image surface(width, height, true), plain(width, height, false);
        std::function<void()> theirs;
#ifdef HAVE_PIXMAN
        const Pixman target(surface, false);
#endif
        for (bool mixed : {true, false}) {
            const Image picture = Picture(width, height, mixed);
            const std::string kind = mixed ? ", mixed alpha," : ", icon,";
#ifdef HAVE_PIXMAN
            const Pixman source(picture, true);
            theirs = [&] {
                pixman_image_composite32(PIXMAN_OP_OVER, source.image, nullptr, target.image, 0, 0, 0, 0, 0,
                                         0, width, height);
            };
#endif
            Compare(
                "blit onto surface" + kind + size, pixels,
                [&] { RasterBitBlt(surface.view, all, picture.view, {}, 255, Alphablend); }, theirs);
            // On an image that is no surface, transparent pixels take as long as others, so an icon is not
            // measured there.
            if (!mixed) continue;
            Compare(
                "blit" + kind + size, pixels,
                [&] { RasterBitBlt(plain.view, all, picture.view, {}, 255, Alphablend); }, theirs);
        }

        const TwColor color{10, 100, 200, 120};
#ifdef HAVE_PIXMAN
        const pixman_color_t premultiplied{200 * 120, 100 * 120, 10 * 120, 120 * 257};
        pixman_image_t* const solid = pixman_image_create_solid_fill(&premultiplied);
        theirs = [&] {
            pixman_image_composite32(PIXMAN_OP_OVER, solid, nullptr, target.image, 0, 0, 0, 0, 0, 0, width,
                                     height);
        };
#endif
        Compare(
            "fill, translucent," + size, pixels,
            [&] { RasterFillRectangle(plain.view, all, color, Alphablend); }, theirs);
        Compare("fill, opaque," + size, pixels,
                [&] {
                    RasterFillRectangle(plain.view, all, {10, 100, 200, 255}, Alphablend);
                },
                {});

        std::vector<uint8_t> coverage;
        for (int i = 0; i < pixels; ++i) coverage.push_back(uint8_t(i * 7));
#ifdef HAVE_PIXMAN
        pixman_image_t* const mask = pixman_image_create_bits(
            PIXMAN_a8, width, height, reinterpret_cast<uint32_t*>(coverage.data()), width);
        theirs = [&] {
            pixman_image_composite32(PIXMAN_OP_OVER, solid, mask, target.image, 0, 0, 0, 0, 0, 0, width,
                                     height);
        };
#endif
        Compare(
            "mask," + size, pixels,
            [&] {
                RasterAlphaMask(plain.view, all, {coverage.data(), width, width, height}, {}, color,
                                Alphablend);
            },
            theirs);
#ifdef HAVE_PIXMAN
        pixman_image_unref(mask);
        pixman_image_unref(solid);
#endif

        for (double scale : {4.0, 1.25, 0.6}) {
            const int w = int(width / scale), h = int(height / scale);
            const Image picture = Picture(w, h, true);
#ifdef HAVE_PIXMAN
            const Pixman source(picture, true);
            pixman_transform_t transform;
            pixman_transform_init_scale(&transform, pixman_double_to_fixed(double(w - 1) / (width - 1)),
                                        pixman_double_to_fixed(double(h - 1) / (height - 1)));
            pixman_image_set_transform(source.image, &transform);
            pixman_image_set_filter(source.image, PIXMAN_FILTER_BILINEAR, nullptr, 0);
            pixman_image_set_repeat(source.image, PIXMAN_REPEAT_PAD);
            const auto composite = [&](pixman_op_t op) {
                pixman_image_composite32(op, source.image, nullptr, target.image, 0, 0, 0, 0, 0, 0, width,
                                         height);
            };
#else
            const auto composite = [](int) {};
            enum { PIXMAN_OP_OVER, PIXMAN_OP_SRC };
#endif
            char by[32];
            std::snprintf(by, sizeof by, "stretch by %g", scale);
            const TwRect from{0, 0, w - 1, h - 1};
            if (theirs) theirs = [&] { composite(PIXMAN_OP_OVER); };
            Compare(
                by + (" onto surface," + size), pixels,
                [&] { RasterStretchBlt(surface.view, all, picture.view, from, 255, Alphablend); }, theirs);
            if (theirs) theirs = [&] { composite(PIXMAN_OP_SRC); };
            Compare(
                by + (", Copy," + size), pixels,
                [&] { RasterStretchBlt(plain.view, all, picture.view, from, 255, Copy); }, theirs);
        }
    }
}
