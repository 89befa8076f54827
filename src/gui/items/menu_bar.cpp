#include "gui/items/menu_bar.h"

#include "gui/core/style.h"
#include "gui/core/styled_drawer.h"

TwMenuBar::TwMenuBar(TwControl* parent, const TwString& name) : TwControl(parent, name) {
    SetControlType(TwControlType::MenuBar);
    hoverLook = true;
    SetDefaultSize();
}

TwMenu& TwMenuBar::AddMenu(TwContent content) {
    std::unique_ptr<TwMenu>& submenu = AddCommand(std::move(content), -1).submenu;
    submenu = std::make_unique<TwMenu>(*this);
    TwMenu& menu = *submenu;
    menu.onChosen = [this, &menu](TwMenuItem& item) { Choose(&menu, item); };
    menu.onSideKey = [this](int direction) { MoveHotItem(direction); };
    menu.onCanceled = [this] { takesInactiveClicks = menusOpen_ = false; };
    return menu;
}

TwMenuItem& TwMenuBar::AddCommand(TwContent content, int id) {
    entries_.push_back({std::make_unique<TwMenuItem>(std::move(content), id)});
    return *entries_.back().item;
}

void TwMenuBar::SetItemEnabled(int index, bool enabled) {
    GetItem(index).enabled = enabled;
    Invalidate();
}

// --- Places ------------------------------------------------------------------------------------------------

int TwMenuBar::Measure() {
    TwStyledDrawer drawer(*this);
    int height = 0;
    for (Entry& entry : entries_) {
        const TwVector2DT<int> size = GetNaturalSize(*entry.item->content, drawer);
        entry.width = size.x;
        height = std::max(height, size.y);
    }
    return height;
}

void TwMenuBar::OnResized() {
    TwControl::OnResized();
    Measure();
}

TwVector2DT<int> TwMenuBar::GetContentMinimalSize() {
    if (entries_.empty()) return {};
    const int height = Measure();
    return {GetItemRect(int(entries_.size()) - 1).right + 1 - GetClientRect().left, height};
}

TwRect TwMenuBar::GetItemRect(int index) const {
    const TwStyle& style = GetStyle();
    const int margins =
        style.GetMetric(TwStyleMetric::MenuBarLeftSize) + style.GetMetric(TwStyleMetric::MenuBarRightSize);
    const TwRect& client = GetClientRect();
    int left = client.left;
    for (int i = 0; i < index; ++i)
        left += entries_[i].width + margins - style.GetMetric(TwStyleMetric::MenuBarOverlapSize);
    return {left, client.top, left + entries_[index].width + margins - 1, client.bottom};
}

int TwMenuBar::Find(int x) const {
    for (int i = 0; i < int(entries_.size()); ++i) {
        const TwRect rect = GetItemRect(i);
        if (x >= rect.left && x <= rect.right) return i;
    }
    return -1;
}

TwStdCursor TwMenuBar::GetCursorAt(TwVector2DT<int> point, const TwCursorImage*& image) {
    const int index = Find(point.x);
    if (index >= 0 && GetItem(index).enabled) return TwStdCursor::Link;
    return TwControl::GetCursorAt(point, image);
}

void TwMenuBar::Paint(TwDrawer& drawer) {
    TwStyle& style = GetStyle();
    const TwDrawerClipGuard clip(drawer, GetClientRect());
    drawer.SetDrawState(drawer.GetDrawState() & ~TwDrawHovered); // only the hot entry stands out
    const auto draw = [&](int index) {
        const TwMenuItem& item = GetItem(index);
        TwRect rect = GetItemRect(index);
        style.DrawMenuBarItem(*this, drawer, {rect.left, 0, rect.right, GetSize().y - 1}, index == hot_,
                              item.enabled);
        rect.left += style.GetMetric(TwStyleMetric::MenuBarLeftSize);
        rect.right -= style.GetMetric(TwStyleMetric::MenuBarRightSize);
        const uint8_t state = drawer.GetDrawState();
        if (!item.enabled) drawer.SetDrawState(state & ~TwDrawEnabled);
        DrawContent(*item.content, drawer, rect);
        drawer.SetDrawState(state);
    };
    for (int i = 0; i < int(entries_.size()); ++i)
        if (i != hot_) draw(i);
    if (IsValid(hot_)) draw(hot_); // over its neighbors
}

// --- What the user does ------------------------------------------------------------------------------------

void TwMenuBar::SetHotItem(int index) {
    TwMenu* const before = GetMenu(hot_);
    if (before && (index != hot_ || !menusOpen_)) before->Close();
    if (index != hot_) {
        hot_ = index;
        Invalidate();
        PostNotify();
    }
    OpenMenu();
}

void TwMenuBar::OpenMenu() {
    takesInactiveClicks = menusOpen_; // else the first click would only close the menu
    TwMenu* const menu = menusOpen_ ? GetMenu(hot_) : nullptr;
    if (!menu || menu->IsOpen()) return;
    menu->Open(*this, GetItemRect(hot_));
}

void TwMenuBar::Choose(TwMenu* menu, TwMenuItem& item) {
    menusOpen_ = false;
    SetHotItem(-1);
    OnMenu.Post(&GetGui().events, {{nullptr, this}, menu, &item, item.id});
}

void TwMenuBar::OnMouse(const TwSystemEvent& event) {
    const int index = Find(ToControl(event).x);
    const bool isPress = event.type == TwSystemEvent::LeftDown;
    if (isPress && IsValid(index) && !GetItem(index).submenu) {
        TwMenuItem& item = GetItem(index);
        if (!item.enabled) return;
        item.OnClick.Post(&GetGui().events, {{nullptr, this}});
        return Choose(nullptr, item);
    }
    if (isPress) menusOpen_ = !menusOpen_;
    SetHotItem(index);
}

bool TwMenuBar::OnSystemEvent(const TwSystemEvent& event) {
    switch (event.type) {
    case TwSystemEvent::LeftDown:
    case TwSystemEvent::MouseMove: OnMouse(event); return true;
    case TwSystemEvent::MouseLeave:
        if (!IsFocused() && !menusOpen_) SetHotItem(-1);
        break;
    case TwSystemEvent::KeyDown:
    case TwSystemEvent::KeyUp:
        if (event.key != TwKeyReturn && event.key != TwKeyLeft && event.key != TwKeyRight) break;
        if (event.type == TwSystemEvent::KeyUp) return true;
        if (event.key == TwKeyReturn) {
            menusOpen_ = true;
            OpenMenu();
        } else {
            MoveHotItem(event.key == TwKeyLeft ? -1 : 1);
        }
        return true;
    case TwSystemEvent::FocusGained:
        if (hot_ < 0) SetHotItem(0);
        break;
    case TwSystemEvent::Hidden:
    case TwSystemEvent::FocusLost:
        menusOpen_ = false;
        SetHotItem(IsFocused() ? hot_ : -1);
        break;
    default: break;
    }
    return TwControl::OnSystemEvent(event);
}
