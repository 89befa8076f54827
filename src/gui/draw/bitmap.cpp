#include "gui/draw/bitmap.h"

#include "core/exception.h"
#include "gui/draw/alpha_mask.h"
#include "gui/raster/blend.h"
#include "gui/raster/blits.h"
#include "gui/raster/shades.h"
#include "gui/raster/shapes.h"

static size_t CountPixels(TwVector2DT<int> size) {
    if (!TwBaseBitmap::IsSizeAllowed(size.x, size.y))
        throw TwException("Could not create system bitmap with direct access.");
    return size_t(size.x) * size.y;
}

TwBitmap& TwBitmap::operator=(TwBitmap&& source) noexcept {
    if (this == &source) return *this;
    TwBaseBitmap::operator=(source);
    surface_ = source.surface_;
    pixels_ = std::move(source.pixels_);
    palette_ = std::move(source.palette_);
    indices_ = std::move(source.indices_);
    expanded_ = std::move(source.expanded_);
    pen = source.pen;
    penF = source.penF;
    source.Free();
    return *this;
}

void TwBitmap::Create(TwVector2DT<int> size, bool surface, TwColor background) {
    if (size == GetSize() && !IsIndexed()) return;
    if (size.x < 1 || size.y < 1) return Free();
    palette_ = {};
    indices_ = {};
    Update();
    SetSize(0, 0);
    // While a window is resized, hundreds of images follow at every step. Those that shrink keep their
    // memory, and those that grow take more than they need.
    const size_t count = CountPixels(size), had = pixels_.capacity();
    if (count > had) {
        pixels_ = {};
        pixels_.reserve(had ? count + count / 2 : count);
    }
    pixels_.clear();
    pixels_.resize(count);
    surface_ = surface;
    SetSize(size.x, size.y);
    if (background != TwColor()) RasterFillRectangle(*this, GetClipRect(), background, TwColorOp::Copy);
}

void TwBitmap::CreateIndexed(TwVector2DT<int> size, const TwColor (&palette)[256]) {
    if (size == GetSize() && IsIndexed()) return;
    Free();
    if (size.x < 1 || size.y < 1) return;
    indices_.assign(CountPixels(size), 0);
    palette_.assign(palette, palette + 256);
    SetSize(size.x, size.y);
}

void TwBitmap::CopyFrom(const TwBitmap& source) {
    std::vector<TwColor> palette = source.palette_;
    std::vector<uint8_t> indices = source.indices_;
    pixels_ = source.pixels_;
    palette_ = std::move(palette);
    indices_ = std::move(indices);
    surface_ = false;
    Update();
    SetSize(source.GetWidth(), source.GetHeight());
}

void TwBitmap::Free() {
    pixels_ = {};
    palette_ = {};
    indices_ = {};
    expanded_ = {};
    surface_ = false;
    SetSize(0, 0);
}

TwPixels TwBitmap::Pixels() {
    if (IsIndexed()) return {};
    return {pixels_.data(), GetWidth(), GetWidth(), GetHeight(), GetClipRect(), surface_};
}

TwSourcePixels TwBitmap::Source() const {
    const TwColor* pixels = pixels_.data();
    if (IsIndexed()) {
        if (expanded_.empty()) {
            expanded_.reserve(indices_.size());
            for (uint8_t index : indices_) expanded_.push_back(palette_[index]);
        }
        pixels = expanded_.data();
    }
    return {pixels, GetWidth(), GetWidth(), GetHeight()};
}

void TwBitmap::CopyRect(const TwRect& dest, const TwBitmap& source, TwVector2DT<int> origin) {
    RasterBitBlt(*this, dest, source, origin, 255, TwColorOp::Copy);
}

void TwBitmap::ExtractAlphaMask(TwAlphaMask& mask) const {
    const TwSourcePixels source = Source();
    mask.Create(source.width, source.height);
    for (int y = 0; y < source.height; ++y)
        for (int x = 0; x < source.width; ++x) mask.SetValue(x, y, source.Row(y)[x].alpha);
}

template<class Change> void TwBitmap::ForEachColor(const Change& change) {
    Update();
    std::ranges::for_each(IsIndexed() ? palette_ : pixels_, change);
}

void TwBitmap::Colorize(const TwColor& tint) {
    if (tint.alpha == 0) return;
    ForEachColor([&](TwColor& c) { Blend<TwColorOp::Color>(c, tint, tint.alpha); });
}

void TwBitmap::Tint(const TwColor& tint) {
    if (tint.alpha == 0) return;
    const TwColor::HSV hsv = tint.ToHSV();
    ForEachColor([&](TwColor& c) {
        TwColor tinted;
        tinted.FromHSV(hsv.hue, hsv.saturation, c.ToHSV().value);
        Blend<TwColorOp::Alphablend>(c, tinted, tint.alpha);
    });
}

void TwBitmap::ChangeSaturation(int add, float multiply) {
    ForEachColor([&](TwColor& c) {
        const TwColor::HSV hsv = c.ToHSV();
        const float changed = std::clamp(float(hsv.saturation) * multiply, -1e9f, 1e9f);
        c.FromHSV(hsv.hue, uint8_t(std::clamp<int64_t>(int64_t(changed) + add, 0, 255)), hsv.value);
    });
}

void TwBitmap::Invert() {
    ForEachColor([](TwColor& c) { c = Complement(c); });
}

void TwBitmap::ChangeContrastAndBrightness(int contrast, int brightness) {
    RasterContrastAndBrightness(*this, contrast, brightness);
}

void TwBitmap::FlipVertical() {
    Update();
    const int width = GetWidth(), height = GetHeight();
    const auto flip = [&](auto* pixels) {
        for (int y = 0; y < height / 2; ++y)
            std::swap_ranges(pixels + size_t(y) * width, pixels + size_t(y + 1) * width,
                             pixels + size_t(height - 1 - y) * width);
    };
    if (IsIndexed())
        flip(indices_.data());
    else
        flip(pixels_.data());
}

void TwBitmap::Resize(TwVector2DT<int> size) {
    if (size == GetSize()) return;
    if (size == TwVector2DT<int>{0, 0}) {
        surface_ = false;
        SetClipRect(GetBounds());
        return;
    }
    TwBitmap resized(size, true);
    RasterStretchBlt(resized, resized.GetBounds(), *this, GetBounds(), 255, TwColorOp::Copy);
    resized.pen = pen;
    resized.penF = penF;
    *this = std::move(resized);
}
