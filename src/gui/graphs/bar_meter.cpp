#include "gui/graphs/bar_meter.h"

#include "gui/core/side_layout.h"
#include "gui/raster/shades.h"

TwBarMeter::TwBarMeter(TwControl* parent, const TwString& name) : TwControl(parent, name) {
    tabStop = false;
    SetControlType(TwControlType::NoBackground);
}

TwButton* TwBarMeter::AddText(bool behind, TwStdFont font, int size) {
    auto* const text = new TwButton(this, "text", TextContent({}));
    text->SetControlType(TwControlType::NoBackground);
    text->SetFont(font);
    text->layoutRatio = {0, 0};
    (behind ? text->minimalClientSize.x : text->minimalClientSize.y) = size;
    (new TwLayoutSide(this, behind ? TwLayoutSide::Right : TwLayoutSide::Bottom))->AppendControl(text);
    return text;
}

bool TwBarMeter::IsVertical() const {
    const TwRect& area = GetClientRect();
    return area.bottom - area.top >= area.right - area.left;
}

TwBarMeter::Cells TwBarMeter::GetCells(double from, double to, const Color& color) const {
    const double first = (from - minimum) / (maximum - minimum), last = (to - minimum) / (maximum - minimum);
    if (!(from <= to) || !(first <= 1) || !(last > 1e-50)) return {};
    const TwRect& area = GetClientRect();
    const int count = (IsVertical() ? area.bottom - area.top : area.right - area.left) / cellSize;
    const auto round = [count](double share) {
        return int(std::floor(count * std::clamp(share, 0.0, 1.0) + 0.5));
    };
    return {round(first), round(last), color};
}

std::array<TwBarMeter::Cells, 2> TwBarMeter::GetCells(const Part& part) const {
    Cells above;
    if (part.to > part.split) above = GetCells(std::max(part.from, part.split), part.to, part.colorAbove);
    return {GetCells(part.from, std::min(part.to, part.split), part.color), above};
}

TwRect TwBarMeter::GetRect(int first, int last) const {
    const TwRect& area = GetClientRect();
    if (IsVertical())
        return {area.left, area.bottom - last * cellSize - std::max(cellSize - 2, 0), area.right,
                area.bottom - first * cellSize};
    return {area.left + first * cellSize, area.top, area.left + last * cellSize + std::max(cellSize - 2, 0),
            area.bottom};
}

void TwBarMeter::SetPart(int index, double from, double to) {
    Part& part = parts_[index];
    const auto before = GetCells(part);
    part.from = from;
    part.to = to;
    const auto after = GetCells(part);
    for (int i = 0; i < 2; ++i) {
        const Cells &a = before[i], &b = after[i];
        if (a == b) continue;
        const auto changed = [this](int first, int last) {
            if (first <= last) Invalidate(GetRect(first, last));
        };
        if (a.last < b.first || b.last < a.first) {
            changed(a.first, a.last);
            changed(b.first, b.last);
        } else {
            changed(std::min(a.first, b.first), std::max(a.first, b.first) - 1);
            changed(std::min(a.last, b.last) + 1, std::max(a.last, b.last));
        }
    }
}

void TwBarMeter::SetColors(const Color& color, const Color& above) {
    for (Part& part : parts_) {
        part.color = color;
        part.colorAbove = above;
    }
    Invalidate();
}

void TwBarMeter::DrawCells(TwDrawer& drawer, const Cells& cells, TwColor color) const {
    const TwRect clip = drawer.GetClipRect();
    const TwColor shade = Shade(color, 64);
    for (int i = cells.first; i <= cells.last; ++i) {
        const TwRect cell = GetRect(i, i);
        if (cell.Intersect(clip).IsEmpty()) continue;
        if (cellSize <= 2) {
            drawer.FillRectangle(cell, color);
        } else if (IsVertical() && cellSize == 4) {
            drawer.FillRectangle({cell.left, cell.top, cell.right, cell.top}, shade);
            drawer.FillRectangle({cell.left, cell.top + 1, cell.right, cell.top + 1}, color);
            drawer.FillRectangle({cell.left, cell.bottom, cell.right, cell.bottom}, shade);
        } else {
            drawer.FillRectangleGradient(cell, color, shade,
                                         IsVertical() ? TwDrawer::TopToBottom : TwDrawer::LeftToRight);
        }
    }
}

void TwBarMeter::Paint(TwDrawer& drawer) {
    DrawCells(drawer, GetCells(minimum, maximum, {}), Fade(drawer.GetStdColor(TwStdColor::Shape), 32));
    for (const Part& part : parts_)
        for (const Cells& cells : GetCells(part)) {
            const auto& [standard, own] = cells.color;
            DrawCells(drawer, cells, own.alpha ? own : drawer.GetStdColor(standard));
        }
}
