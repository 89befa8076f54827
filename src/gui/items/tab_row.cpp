#include "gui/items/tab_row.h"

#include <algorithm>

TwRect TwTabRow::GetRect(int tab) const {
    const int step = left + right - overlap, start = area.left + tab * step;
    if (fitsAll) {
        const int count = GetCount(), shared = area.right - area.left - (count - 1) * step - left - right;
        return {start + shared * tab / count, area.top, start + left + right + shared * (tab + 1) / count,
                area.bottom};
    }
    int x = start - scrolled;
    for (int i = 0; i < tab; ++i) x += widths[i];
    return {x, area.top, x + widths[tab] + left + right - 1, area.bottom};
}

TwRect TwTabRow::GetContentRect(int tab) const {
    const TwRect rect = GetRect(tab);
    return {rect.left + left, rect.top, rect.right - right, rect.bottom};
}

int TwTabRow::Find(TwVector2DT<int> point) const {
    for (int i = 0; i < GetCount(); ++i)
        if (GetRect(i).Contains(point.x, point.y)) return i;
    return -1;
}

void TwTabRow::Show(int tab) {
    if (fitsAll || GetCount() < 2) {
        scrolled = 0;
        return;
    }
    scrolled -= std::max(area.right - GetRect(GetCount() - 1).right, 0);
    const TwRect rect = GetRect(tab);
    if (rect.left < area.left || area.right - area.left <= rect.right - rect.left)
        scrolled += rect.left - area.left;
    else if (rect.right > area.right)
        scrolled += rect.right - area.right;
    scrolled = std::max(scrolled, 0);
}

int TwTabRow::GetFirst() const {
    int tab = 0;
    while (tab + 1 < GetCount() && GetRect(tab).right < area.left) ++tab;
    return tab;
}

int TwTabRow::GetLast() const {
    int tab = GetCount() - 1;
    while (tab > 0 && GetRect(tab).left > area.right) --tab;
    return tab;
}
