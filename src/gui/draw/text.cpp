#include "gui/draw/text.h"

#include "gui/raster/blits.h"

namespace {

// Measuring callers pass rectangles without end.
int64_t Extent(int from, int to) { return int64_t(to) - from + 1; }

// Leaves room for what is added to a position.
int Position(int64_t at) { return int(std::clamp<int64_t>(at, -(1 << 30), 1 << 30)); }

} // namespace

TwTextLineIterator::TwTextLineIterator(const TwRect& rect, const TwString& text, TwFont& font,
                                       TwTextFlags flags)
    : rect_(rect), text_(text), font_(&font), flags_(flags) {
    const Line first = BreakLine(0);
    for (Line line = first; line.consumed > 0; line = BreakLine(line.start + line.consumed)) {
        ++lineCount_;
        totalHeight_ += line.height;
        maxWidth_ = std::max(maxWidth_, line.width);
        if (flags & TwTextSingleLine) break;
    }
    const int64_t room = Extent(rect.top, rect.bottom) - totalHeight_;
    const int64_t above = flags & TwTextMiddle ? room / 2 : flags & TwTextBottom ? room : 0;
    line_.y = Position(rect.top + std::max<int64_t>(above, 0));
    Place(first);
}

void TwTextLineIterator::Place(const Line& line) {
    const int y = line_.y + line_.height;
    line_ = line;
    line_.y = y;
    const int64_t room = Extent(rect_.left, rect_.right) - line.width;
    int64_t indent = 0;
    switch (flags_ & TwTextJustify) {
    case TwTextCenter: indent = (room + 1) >> 1; break;
    case TwTextRight: indent = room; break;
    case TwTextJustify:
        if (line.wrapped) line_.justification = {line, int(room)};
    }
    line_.x = Position(rect_.left + indent);
}

bool TwTextLineIterator::NextLine() {
    if (flags_ & TwTextSingleLine || line_.consumed == 0 || line_.y + line_.height > rect_.bottom)
        return false;
    const Line next = BreakLine(line_.start + line_.consumed);
    if (next.consumed == 0) return false;
    Place(next);
    return true;
}

TwTextLineIterator::Line TwTextLineIterator::BreakLine(int start) const {
    TwLineBreaker<Line> breaker(flags_ & TwTextSingleLine ? INT64_MAX : Extent(rect_.left, rect_.right));
    breaker.line.start = start;
    breaker.line.height = font_->GetLineHeight();
    for (int i = start; i < text_.Length(); ++i) {
        const char32_t c = GetCharacter(text_, i);
        if (!breaker.Add(c, HasWidth(c) ? font_->GetAdvance(c) : 0)) break;
    }
    return breaker.line;
}

void DrawLines(const TwPixels& target, TwTextLineIterator lines, TwColor color, TwColorOp op) {
    TwFont& font = lines.GetFont();
    const TwRect visible = target.Visible();
    do {
        const TwTextLineIterator::Line& line = lines.GetLine();
        int x = line.x, y = line.y;
        // Of long texts, little is in sight. Letters may reach into the next line, but hardly beyond.
        if (y - line.height > visible.bottom) return;
        if (y + 2 * line.height < visible.top) continue;
        TwJustification justification = line.justification;
        for (int i = line.start; i < line.start + line.length; ++i) {
            const char32_t c = GetCharacter(lines.GetText(), i);
            if (!HasWidth(c)) continue;
            const TwGlyph& glyph = font.GetGlyph(c);
            if (glyph.image)
                RasterAlphaMask(target, TwRect::At({x + glyph.left, y + glyph.top}, glyph.image->GetSize()),
                                *glyph.image, {}, color, op);
            x +=
                glyph.advanceX + font.GetExtraSpacing() + justification.TakeShare(c) + justification.GetGap();
            y += glyph.advanceY;
        }
    } while (lines.NextLine());
}
