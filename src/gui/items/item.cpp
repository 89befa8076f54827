#include "gui/items/item.h"

#include "gui/core/style.h"
#include "gui/raster/shades.h"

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
