#include "gui/edit/symbol_button.h"

#include "gui/core/style.h"
#include "gui/draw/alpha_mask.h"

#include <cmath>
#include <span>

namespace {

struct Box {
    double left, top, right, bottom;
};

/// A symbol is made of boxes; arrows have a head that points to the left.
struct Shape {
    TwVector2DT<int> size;
    std::span<const Box> boxes;
    TwVector2DT<double> tip;
    double headLength;

    bool Contains(double x, double y) const {
        const auto isInside = [&](const Box& box) {
            return x >= box.left && x < box.right && y >= box.top && y < box.bottom;
        };
        return std::ranges::any_of(boxes, isInside) ||
               (x >= tip.x && x < tip.x + headLength && std::abs(y - tip.y) < x - tip.x);
    }
};

constexpr Box KeyboardBoxes[] = {{0, 0, 19, 1},  {0, 10, 19, 11}, {0, 0, 1, 11},    {18, 0, 19, 11},
                                 {3, 3, 4, 4},   {6, 3, 7, 4},    {9, 3, 10, 4},    {12, 3, 13, 4},
                                 {15, 3, 16, 4}, {3, 5, 4, 6},    {6, 5, 7, 6},     {9, 5, 10, 6},
                                 {12, 5, 13, 6}, {15, 5, 16, 6},  {5, 7.5, 14, 8.5}};
constexpr Box EnterBoxes[] = {{8, 6.5, 20, 7.5}, {19, 2, 20, 7.5}};
constexpr Box BackspaceBoxes[] = {{2, 2, 20, 3}};
constexpr Shape Shapes[] = {{},
                            {{19, 11}, KeyboardBoxes, {}, 0},
                            {{24, 12}, EnterBoxes, {5, 7}, 4},
                            {{20, 5}, BackspaceBoxes, {0, 2.5}, 2.5}};

std::shared_ptr<TwAlphaMask> Draw(const Shape& shape, TwVector2DT<int> size) {
    auto mask = std::make_shared<TwAlphaMask>();
    mask->Create(size.x, size.y);
    constexpr int Steps = 8; // within a pixel
    const double scaleX = double(shape.size.x) / size.x / Steps,
                 scaleY = double(shape.size.y) / size.y / Steps;
    for (int y = 0; y < size.y; ++y)
        for (int x = 0; x < size.x; ++x) {
            int covered = 0;
            for (int i = 0; i < Steps * Steps; ++i)
                covered += shape.Contains((x * Steps + i % Steps + 0.5) * scaleX,
                                          (y * Steps + i / Steps + 0.5) * scaleY);
            mask->SetValue(x, y, uint8_t(covered * 255 / (Steps * Steps)));
        }
    return mask;
}

} // namespace

TwSymbolButton::TwSymbolButton(TwControl* parent, const TwString& name, const TwString& text, Symbol symbol)
    : TwButton(parent, name, TextContent(text)), symbol_(symbol) {
    if (symbol) DrawSymbol();
}

TwVector2DT<int> TwSymbolButton::GetContentMinimalSize() {
    if (symbol_) DrawSymbol();
    return TwButton::GetContentMinimalSize();
}

void TwSymbolButton::DrawSymbol() {
    const Shape& shape = Shapes[symbol_];
    const TwVector2DT<int> size{GetStyle().ScaleX(shape.size.x), GetStyle().ScaleY(shape.size.y)};
    if (size == symbolSize_) return;
    symbolSize_ = size;
    TwContentData& content = EditContent();
    content.image = TwContentData::Image::AlphaMask;
    content.picture = Draw(shape, size);
}
