#include "gui/draw/drawer.h"

#include <climits>

namespace {

TwRect Whole(const TwBaseBitmap& bitmap) { return {0, 0, bitmap.GetWidth() - 1, bitmap.GetHeight() - 1}; }

// Rectangles "without end" stay so.
int Sum(int a, int b) { return int(std::clamp<int64_t>(int64_t(a) + b, INT_MIN, INT_MAX)); }

// The coordinates at which bands of that many pixels begin.
template<class F> void ForEachBand(int from, int to, int size, const F& band) {
    for (int64_t at = from; at <= to; at += size) band(int(at), int(std::min<int64_t>(at + size - 1, to)));
}

} // namespace

int TwDrawer::GetWidth() { return size_.x ? size_.x : parent_->GetWidth() - origin_.x; }
int TwDrawer::GetHeight() { return size_.y ? size_.y : parent_->GetHeight() - origin_.y; }

TwRect TwDrawer::Shift(TwRect r) const {
    return {Sum(r.left, origin_.x), Sum(r.top, origin_.y), Sum(r.right, origin_.x), Sum(r.bottom, origin_.y)};
}

TwVector2DT<int> TwDrawer::Shift(TwVector2DT<int> point) const {
    return {Sum(point.x, origin_.x), Sum(point.y, origin_.y)};
}

std::vector<TwVector2DT<int>> TwDrawer::Shift(std::span<const TwVector2DT<int>> points) const {
    std::vector<TwVector2DT<int>> shifted(points.begin(), points.end());
    for (auto& point : shifted) point = Shift(point);
    return shifted;
}

TwRect TwDrawer::GetClipRect() {
    const TwRect r = parent_->GetClipRect();
    return {r.left - origin_.x, r.top - origin_.y, r.right - origin_.x, r.bottom - origin_.y};
}
void TwDrawer::SetClipRect(TwRect rect) { parent_->SetClipRect(Shift(rect)); }

void TwDrawer::PatBlt(TwRect dest, const TwBaseBitmap& source, TwRect sourceRect, uint8_t alpha,
                      TwColorOp op) {
    const TwRect tile = sourceRect.Intersect(Whole(source));
    if (tile.IsEmpty()) return;
    ForEachBand(dest.top, dest.bottom, tile.bottom - tile.top + 1, [&](int top, int bottom) {
        ForEachBand(dest.left, dest.right, tile.right - tile.left + 1, [&](int left, int right) {
            BitBlt({left, top, right, bottom}, source, {tile.left, tile.top}, alpha, op);
        });
    });
}

void TwDrawer::BitBlt(TwRect dest, const TwBaseBitmap& source, TwVector2DT<int> origin, uint8_t alpha,
                      TwColorOp op) {
    parent_->BitBlt(Shift(dest), source, origin, alpha, op);
}

void TwDrawer::AlphaMask(TwRect dest, const TwAlphaMask& mask, TwVector2DT<int> origin, TwColor color,
                         TwColorOp op) {
    parent_->AlphaMask(Shift(dest), mask, origin, color, op);
}

void TwDrawer::StretchBlt(TwRect dest, const TwBaseBitmap& source, TwRect sourceRect, uint8_t alpha,
                          TwColorOp op) {
    parent_->StretchBlt(Shift(dest), source, sourceRect, alpha, op);
}

void TwDrawer::StretchBltH(TwRect dest, const TwBaseBitmap& source, TwRect sourceRect, uint8_t alpha,
                           TwColorOp op) {
    const TwRect band = sourceRect.Intersect(Whole(source));
    if (band.IsEmpty()) return;
    ForEachBand(dest.top, dest.bottom, band.bottom - band.top + 1, [&](int top, int bottom) {
        StretchBlt({dest.left, top, dest.right, bottom}, source,
                   {band.left, band.top, band.right, band.top + bottom - top}, alpha, op);
    });
}

void TwDrawer::StretchBltV(TwRect dest, const TwBaseBitmap& source, TwRect sourceRect, uint8_t alpha,
                           TwColorOp op) {
    const TwRect band = sourceRect.Intersect(Whole(source));
    if (band.IsEmpty()) return;
    ForEachBand(dest.left, dest.right, band.right - band.left + 1, [&](int left, int right) {
        StretchBlt({left, dest.top, right, dest.bottom}, source,
                   {band.left, band.top, band.left + right - left, band.bottom}, alpha, op);
    });
}

void TwDrawer::AlignedBitBlt(TwRect dest, const TwBaseBitmap& source, TwRect sourceRect, uint8_t fit,
                             uint8_t alpha, TwColorOp op) {
    // All sizes are distances between corner pixels.
    const int64_t sourceWidth = int64_t(sourceRect.right) - sourceRect.left;
    const int64_t sourceHeight = int64_t(sourceRect.bottom) - sourceRect.top;
    const int64_t roomX = int64_t(dest.right) - dest.left, roomY = int64_t(dest.bottom) - dest.top;
    if (sourceWidth < 1 || sourceHeight < 1 || roomX < 1 || roomY < 1) return;

    int64_t width = sourceWidth, height = sourceHeight;
    if (width > roomX || height > roomY) {
        if (roomY * sourceWidth < roomX * sourceHeight) {
            width = roomY * sourceWidth / sourceHeight;
            height = roomY;
        } else {
            height = roomX * sourceHeight / sourceWidth;
            width = roomX;
        }
    }
    if (fit & TwFitWidth) width = roomX;
    if (fit & TwFitHeight) height = roomY;
    const int64_t left = fit & (TwFitWidth | TwFitLeft) ? 0
                         : fit & TwFitRight             ? roomX - width
                                                        : (roomX - width) / 2;
    const int64_t top = fit & (TwFitHeight | TwFitTop) ? 0
                        : fit & TwFitBottom            ? roomY - height
                                                       : (roomY - height) / 2;
    const TwRect target{int(dest.left + left), int(dest.top + top), int(dest.left + left + width),
                        int(dest.top + top + height)};
    if (width == sourceWidth && height == sourceHeight)
        BitBlt(target, source, {sourceRect.left, sourceRect.top}, alpha, op);
    else
        StretchBlt(target, source, sourceRect, alpha, op);
}

void TwDrawer::AlignedTextOut(TwFont* font, TwRect rect, const TwString& text, TwTextFlags flags,
                              TwColor color, TwColorOp) {
    parent_->AlignedTextOut(font, Shift(rect), text, flags, color, TwColorOp::Alphablend);
}

void TwDrawer::MoveTo(TwVector2DT<int> to) { parent_->MoveTo(Shift(to)); }
void TwDrawer::LineTo(TwVector2DT<int> to, TwColor color, TwColorOp op) {
    parent_->LineTo(Shift(to), color, op);
}
void TwDrawer::MoveToF(TwVector2DT<double> to) { parent_->MoveToF(Shift(to)); }
void TwDrawer::LineToF(TwVector2DT<double> to, TwColor color, TwColorOp op) {
    parent_->LineToF(Shift(to), color, op);
}

void TwDrawer::Rectangle(TwRect rect, TwColor color, TwColorOp op) {
    parent_->Rectangle(Shift(rect), color, op);
}
void TwDrawer::FillRectangle(TwRect rect, TwColor color, TwColorOp op) {
    parent_->FillRectangle(Shift(rect), color, op);
}
void TwDrawer::FillRectangleGradient(TwRect rect, TwColor from, TwColor to, int direction, TwColorOp op) {
    parent_->FillRectangleGradient(Shift(rect), from, to, direction, op);
}
void TwDrawer::RoundRectangle(TwRect rect, int radius, TwColor color, TwColorOp op) {
    parent_->RoundRectangle(Shift(rect), radius, color, op);
}
void TwDrawer::FillRoundRectangle(TwRect rect, int radius, TwColor color, TwColorOp op) {
    parent_->FillRoundRectangle(Shift(rect), radius, color, op);
}
void TwDrawer::Circle(TwVector2DT<int> center, int radius, TwColor color, TwColorOp op) {
    parent_->Circle(Shift(center), radius, color, op);
}
void TwDrawer::FillCircle(TwVector2DT<int> center, int radius, TwColor color, TwColorOp op) {
    parent_->FillCircle(Shift(center), radius, color, op);
}
void TwDrawer::PolyLine(std::span<const TwVector2DT<int>> points, TwColor color, TwColorOp op) {
    parent_->PolyLine(Shift(points), color, op);
}
void TwDrawer::FillPolygon(std::span<const TwVector2DT<int>> points, TwColor color, TwColorOp op) {
    parent_->FillPolygon(Shift(points), color, op);
}

TwColor TwDrawer::GetPixel(TwVector2DT<int> at) { return parent_->GetPixel(Shift(at)); }
void TwDrawer::SetPixel(TwVector2DT<int> at, TwColor color) { parent_->SetPixel(Shift(at), color); }
