#include "gui/items/item.h"

#include "core/characters.h"
#include "gui/core/style.h"
#include "gui/raster/shades.h"

/// A line without room for all of its text ends with "…".
static TwContent Shorten(TwContent content, TwDrawer& drawer, int room) {
    if (content->document || !(content->textFlags & TwTextSingleLine) ||
        GetNaturalSize(*content, drawer).x <= room)
        return content;
    content.Detach();
    const TwString text = content->makeText ? content->makeText() : content->text;
    content->makeText = {};
    const auto fits = [&](int length) {
        content->text = text.Mid(0, length) + u"…";
        return GetNaturalSize(*content, drawer).x <= room;
    };
    int length = 0;
    for (int tooLong = text.Length(); tooLong - length > 1;) {
        const int middle = (length + tooLong) / 2;
        (fits(middle) ? length : tooLong) = middle;
    }
    while (length > 0 && (IsHighSurrogate(text[length - 1]) || text[length - 1] == u' ')) --length;
    content->text = text.Mid(0, length) + u"…";
    return content;
}

void DrawItem(const TwControl& control, TwDrawer& drawer, const TwItem& item, const TwItemPlaces& places,
              bool selected, bool focused) {
    const uint8_t state = drawer.GetDrawState();
    if (!item.enabled) drawer.SetDrawState(state & ~TwDrawEnabled);
    TwStyle& style = control.GetStyle();
    style.DrawListItem(control, drawer, places.row, item.enabled, selected, focused);
    if (!places.checkBox.IsEmpty()) style.DrawItemCheckBox(control, drawer, places.checkBox, item.GetCheck());
    if (!places.iconColumn.IsEmpty())
        drawer.FillRectangle(places.iconColumn, Fade(drawer.GetStdColor(TwStdColor::Text), 80));
    if (const TwContent content = item.GetContent()) {
        const int room = places.content.GetWidth();
        DrawContent(*Shorten(content, drawer, room), drawer, places.content);
    }
    drawer.SetDrawState(state);
}
