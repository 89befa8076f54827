#include "page.h"

#include "gui/draw/tests/box_font.h"

Page::Page() : TwDrawerToTwBitmap(bitmap_), fontFile_(MakeBoxFont("Box", "Regular")) {
    for (int i = 0; i < 2; ++i) {
        fonts[i].LoadFromMemory(fontFile_.data(), int(fontFile_.size()));
        fonts[i].SetSize(i ? 40 : 20, 0);
    }
}

std::string Page::Paint(const char* markup, int width, int height) {
    return Paint(*TwSTML::FromMarkup(TwString::FromUtf8(markup)), {0, 0, width - 1, height - 1});
}

std::string Page::Paint(const TwSTML& document, const TwRect& rect, bool inverted) {
    log_.clear();
    baseline_ = -1;
    ink_ = colors[0];
    document.Paint(*this, rect, inverted, TwStdFont::OfControl, {});
    return log_;
}

static std::string Name(TwColor color) {
    if (color == Page::colors[0]) return {};
    char text[10];
    std::snprintf(text, sizeof text, "%02x%02x%02x", color.red, color.green, color.blue);
    std::string name = text;
    if (color.alpha != 255) name += "/" + std::to_string(color.alpha);
    return name;
}

void Page::AlphaMask(TwRect dest, const TwAlphaMask& mask, TwVector2DT<int> origin, TwColor color,
                     TwColorOp op) {
    TwDrawerToTwBitmap::AlphaMask(dest, mask, origin, color, op);
    if (dest.bottom != baseline_)
        log_ += (log_.empty() ? "" : " ") + std::to_string(baseline_ = dest.bottom) + ":";
    if (color != ink_) log_ += " " + (color == colors[0] ? "text" : Name(color));
    ink_ = color;
    log_ += " " + std::to_string(dest.left);
}

void Page::Write(const char* kind, const TwRect& rect, TwColor color) {
    log_ += (log_.empty() ? "" : " ") + std::string(kind) + "[" + std::to_string(rect.left) + "," +
            std::to_string(rect.top) + "," + std::to_string(rect.right) + "," + std::to_string(rect.bottom) +
            "]" + Name(color);
    baseline_ = -1;
}

void Page::StretchBlt(TwRect dest, const TwBaseBitmap&, TwRect, uint8_t, TwColorOp) {
    Write("image", dest, colors[0]);
}
void Page::Rectangle(TwRect rect, TwColor color, TwColorOp) { Write("frame", rect, color); }
void Page::FillRectangle(TwRect rect, TwColor color, TwColorOp) { Write("", rect, color); }

/// Raised areas come in two halves.
void Page::FillRectangleGradient(TwRect rect, TwColor, TwColor to, int, TwColorOp) {
    if (upperHalf_.IsEmpty()) {
        upperHalf_ = rect;
        return;
    }
    Write("", {upperHalf_.left, upperHalf_.top, rect.right, rect.bottom}, to);
    upperHalf_ = {};
}
