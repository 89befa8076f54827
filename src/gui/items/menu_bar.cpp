#include "gui/items/menu_bar.h"

#include "gui/core/style.h"
#include "gui/core/styled_drawer.h"

TwMenuBar::TwMenuBar(TwControl* parent, const TwString& name) : TwControl(parent, name) {
    SetControlType(TwControlType::MenuBar);
    hoverLook = true;
    SetDefaultSize();
}

TwMenu& TwMenuBar::AddMenu(TwContent content) {
    items_.push_back({std::move(content), std::make_unique<TwMenu>(*this)});
    TwMenu& menu = *items_.back().menu;
    menu.onSideKey = [this](int direction) { MoveHotItem(direction); };
    menu.onCancelled = [this] { takesInactiveClicks = menusOpen_ = false; };
    return menu;
}

void TwMenuBar::AddCommand(TwContent content, int id) { items_.push_back({std::move(content), nullptr, id}); }

void TwMenuBar::SetItemEnabled(int index, bool enabled) {
    items_[index].enabled = enabled;
    Invalidate();
}

// --- Places ------------------------------------------------------------------------------------------------

int TwMenuBar::Measure() {
    TwStyledDrawer drawer(*this);
    int height = 0;
    for (Item& item : items_) {
        const TwVector2DT<int> size = GetNaturalSize(*item.content, drawer);
        item.width = size.x;
        height = std::max(height, size.y);
    }
    return height;
}

void TwMenuBar::OnResized() {
    TwControl::OnResized();
    Measure();
}

TwVector2DT<int> TwMenuBar::GetContentMinimalSize() {
    if (items_.empty()) return {};
    const int height = Measure();
    return {GetItemRect(int(items_.size()) - 1).right + 1 - GetClientRect().left, height};
}

TwRect TwMenuBar::GetItemRect(int index) const {
    const TwStyle& style = GetStyle();
    const int margins =
        style.GetMetric(TwStyleMetric::MenuBarLeftSize) + style.GetMetric(TwStyleMetric::MenuBarRightSize);
    const TwRect& client = GetClientRect();
    int left = client.left;
    for (int i = 0; i < index; ++i)
        left += items_[i].width + margins - style.GetMetric(TwStyleMetric::MenuBarOverlapSize);
    return {left, client.top, left + items_[index].width + margins - 1, client.bottom};
}

int TwMenuBar::Find(int x) const {
    for (int i = 0; i < int(items_.size()); ++i) {
        const TwRect rect = GetItemRect(i);
        if (x >= rect.left && x <= rect.right) return i;
    }
    return -1;
}

TwStdCursor TwMenuBar::GetCursorAt(TwVector2DT<int> point, const TwCursorImage*& image) {
    const int index = Find(point.x);
    if (index >= 0 && items_[index].enabled) return TwStdCursor::Link;
    return TwControl::GetCursorAt(point, image);
}

void TwMenuBar::Paint(TwDrawer& drawer) {
    TwStyle& style = GetStyle();
    const TwDrawerClipGuard clip(drawer, GetClientRect());
    drawer.SetDrawState(drawer.GetDrawState() & ~TwDrawHovered); // only the hot entry stands out
    const auto draw = [&](int index) {
        const Item& item = items_[index];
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
    for (int i = 0; i < int(items_.size()); ++i)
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
    menu->Open(*this, GetItemRect(hot_), [this](int id) { Choose(id); });
}

void TwMenuBar::Choose(int id) {
    menusOpen_ = false;
    SetHotItem(-1);
    OnMenu.Post(&GetGui().events, {{nullptr, this}, id});
}

void TwMenuBar::OnMouse(const TwSystemEvent& event) {
    const int index = Find(ToControl(event).x);
    const bool isPress = event.type == TwSystemEvent::LeftDown;
    if (isPress && IsValid(index) && !items_[index].menu) {
        if (items_[index].enabled) Choose(items_[index].id);
        return;
    }
    if (isPress) menusOpen_ = !menusOpen_;
    SetHotItem(index);
}

bool TwMenuBar::OnSystemEvent(const TwSystemEvent& event) {
    const bool isKeyDown = event.type == TwSystemEvent::KeyDown;
    switch (event.type) {
    case TwSystemEvent::LeftDown:
    case TwSystemEvent::MouseMove: OnMouse(event); return true;
    case TwSystemEvent::MouseLeave:
        if (!IsFocused() && !menusOpen_) SetHotItem(-1);
        break;
    case TwSystemEvent::KeyDown:
    case TwSystemEvent::KeyUp:
        if (event.key == TwKeyReturn) {
            if (!isKeyDown) return true;
            menusOpen_ = true;
            OpenMenu();
            return true;
        }
        if (event.key == TwKeyLeft || event.key == TwKeyRight) {
            if (isKeyDown) MoveHotItem(event.key == TwKeyLeft ? -1 : 1);
            return true;
        }
        break;
    case TwSystemEvent::FocusGained:
        if (hot_ < 0) SetHotItem(0);
        break;
    case TwSystemEvent::FocusLost:
        menusOpen_ = false;
        SetHotItem(-1);
        break;
    default: break;
    }
    return TwControl::OnSystemEvent(event);
}
