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
    Line first;
    const auto count = [this](const Line& line) {
        ++lineCount_;
        totalHeight_ += line.height;
        maxWidth_ = std::max(maxWidth_, line.width);
    };
    if (flags & TwTextSingleLine) {
        count(first = MeasureSingleLine());
    } else {
        first = BreakLine(0);
        for (Line line = first; line.consumed > 0; line = BreakLine(line.start + line.consumed)) count(line);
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
        if (line.endsParagraph) break;
        line_.spacing = line.consumed > 1 ? int(room / (line.consumed - 1)) : 0;
        line_.remainder = int(room - int64_t(line.consumed - 1) * line_.spacing);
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
    Line line;
    line.start = start;
    const int64_t room = Extent(rect_.left, rect_.right);
    int breakAt = -1, widthAtBreak = 0;
    for (int i = start; i < text_.Length(); ++i) {
        const char16_t c = text_[i];
        line.height = font_->GetLineHeight();
        if (c <= u' ') {
            breakAt = i;
            widthAtBreak = line.width;
            if (IsStretchable(c)) ++line.spaces;
        }
        if (c == u'\n') {
            line.length = i - start;
            line.consumed = line.length + 1;
            line.endsParagraph = true;
            return line;
        }
        if (!HasWidth(c)) continue;
        const int advance = font_->GetAdvance(GetCharacter(text_, i));
        if (int64_t(line.width) + advance > room) {
            if (breakAt < 0) {
                line.length = line.consumed = i - start;
            } else {
                --line.spaces;
                line.length = breakAt - start;
                line.consumed = line.length + 1;
                line.width = widthAtBreak;
            }
            return line;
        }
        line.width += advance;
    }
    line.length = line.consumed = text_.Length() - start;
    line.endsParagraph = true;
    return line;
}

TwTextLineIterator::Line TwTextLineIterator::MeasureSingleLine() const {
    Line line;
    line.endsParagraph = true;
    for (; line.length < text_.Length() && text_[line.length] != u'\n'; ++line.length)
        if (HasWidth(text_[line.length])) line.width += font_->GetAdvance(GetCharacter(text_, line.length));
    if (!text_.IsEmpty()) line.height = font_->GetLineHeight();
    if (line.length > 0 && text_[line.length - 1] <= u' ') --line.length;
    line.consumed = line.length;
    return line;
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
        int spaces = line.spaces, remainder = line.remainder;
        for (int i = line.start; i < line.start + line.length; ++i) {
            const char16_t c = lines.GetText()[i];
            if (!HasWidth(c)) continue;
            const TwGlyph& glyph = font.GetGlyph(GetCharacter(lines.GetText(), i));
            if (glyph.image)
                RasterAlphaMask(target, TwRect::At({x + glyph.left, y + glyph.top}, glyph.image->GetSize()),
                                *glyph.image, {}, color, op);
            x += glyph.advanceX + font.GetExtraSpacing() + line.spacing;
            y += glyph.advanceY;
            if (IsStretchable(c) && spaces > 0) {
                const int share = remainder / spaces--;
                x += share;
                remainder -= share;
            }
        }
    } while (lines.NextLine());
}
