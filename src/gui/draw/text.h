#pragma once

#include "gui/draw/drawer.h"
#include "gui/draw/font.h"

/// Lays a text out in a rectangle. As soon as it is made, it knows how much room the whole text takes, and
/// has the first line in place; `NextLine` goes on from there. Lines wrap at spaces, or anywhere when a word
/// is wider than the rectangle.
class TwTextLineIterator {
public:
    TwTextLineIterator(const TwRect& rect, const TwString& text, TwFont& font, TwTextFlags flags);

    int GetLineCount() const { return lineCount_; }
    int GetTotalHeight() const { return totalHeight_; }
    int GetMaxWidth() const { return maxWidth_; }

    struct Line {
        int x = 0; // of the pen
        int y = 0; // of the top
        int start = 0;
        int length = 0;   // characters to draw
        int consumed = 0; // with the one at which the line ended
        int width = 0;
        int height = 0;
        bool endsParagraph = false;
        // Of a justified line: pixels after each character, and what then is left for the spaces.
        int spaces = 0;
        int spacing = 0;
        int remainder = 0;
    };
    const Line& GetLine() const { return line_; }
    /// False when the next one would begin below the rectangle, or there is none.
    bool NextLine();

    const TwString& GetText() const { return text_; }
    TwFont& GetFont() const { return *font_; }

private:
    Line BreakLine(int start) const;
    Line MeasureSingleLine() const;
    void Place(const Line& line);

    TwRect rect_;
    TwString text_;
    TwFont* font_;
    TwTextFlags flags_;
    int lineCount_ = 0;
    int totalHeight_ = 0;
    int maxWidth_ = 0;
    Line line_;
};

/// Draws from the current line on. The rectangle does not clip; the target does.
void DrawLines(const TwPixels& target, TwTextLineIterator lines, TwColor color, TwColorOp op);
