// What a window remembers of its trees: what was open, checked and selected, each item under its id.
#include "gui/items/tree.h"
#include "io/xml.h"

namespace {

bool IsItem(const TwXMLItem& entry) { return CompareNoCase(entry.name, "item") == 0; }

/// The items on the way down to that one, without the root.
bool SavePath(const char* name, const TwTreeItem* item, TwXMLItem& state) {
    if (!item) return false;
    std::vector<TwString> ids;
    for (; item->GetParent(); item = item->GetParent())
        if (!item->GetId().IsEmpty()) ids.push_back(item->GetId());
    TwXMLItem& path = *state.AddSubItem(TwString::Literal(name));
    for (auto id = ids.rbegin(); id != ids.rend(); ++id) path.AddSubItem("item")->SetAttribute("id", *id);
    return !ids.empty();
}

TwTreeItem* FindByPath(const char* name, TwTreeItem* item, const TwXMLItem& state) {
    const TwXMLItem* const path = state.GetSubItem(TwString::Literal(name));
    if (!path) return item;
    for (const TwXMLItem* entry : path->GetSubItems()) {
        if (!IsItem(*entry)) continue;
        TwTreeItem* const child = item->FindChild(entry->GetAttribute("id"));
        if (!child) break;
        item = child;
    }
    return item;
}

void ClearItemStates(TwTreeItem& item, bool withChecks) {
    if (withChecks) item.SetCheck(0);
    item.SetOpen(false);
    for (const auto& child : item.GetChildren()) ClearItemStates(*child, withChecks);
}

void LoadItemState(TwTreeItem& item, bool withChecks, const TwXMLItem& state) {
    if (withChecks) item.SetCheck(int(state.GetAttribute("check").ToInt64() & 3));
    item.SetOpen(state.GetAttribute("open").ToInt64() != 0);
    for (const TwXMLItem* entry : state.GetSubItems())
        if (TwTreeItem* const child = IsItem(*entry) ? item.FindChild(entry->GetAttribute("id")) : nullptr)
            LoadItemState(*child, withChecks, *entry);
}

bool SaveItemState(const TwTreeItem& item, bool isOpen, bool withChecks, TwXMLItem& state) {
    bool saved = isOpen;
    if (isOpen) state.SetIntAttribute("open", 1);
    if (withChecks && item.GetCheck()) {
        state.SetIntAttribute("check", 1);
        saved = true;
    }
    if (!isOpen && !withChecks) return saved;
    for (const auto& child : item.GetChildren()) {
        if (child->GetId().IsEmpty()) continue;
        TwXMLItem& entry = *state.AddSubItem("item");
        if (SaveItemState(*child, child->IsOpen(), withChecks, entry)) {
            entry.SetAttribute("id", child->GetId());
            saved = true;
        } else {
            entry.Delete();
        }
    }
    return saved;
}

} // namespace

bool TwTreeControl::SaveState(TwXMLItem& state) {
    state.ClearContent();
    bool saved = TwControl::SaveState(state);
    saved |= SavePath("selected", selected_, state);
    saved |= SavePath("firstvisible", GetTopItem(), state);
    if (root_) SaveItemState(*root_, !showRoot || root_->IsOpen(), itemChecks, state);
    return saved;
}

void TwTreeControl::RestoreState(const TwXMLItem& state) {
    TwControl::RestoreState(state);
    if (!root_) return;
    selected_ = top_ = nullptr;
    ClearItemStates(*root_, itemChecks);
    LoadItemState(*root_, itemChecks, state);
    TwTreeItem* const selected = FindByPath("selected", root_.get(), state);
    if (!IsHiddenRoot(selected)) SetSelectedItem(selected, true);
    TwTreeItem* const top = FindByPath("firstvisible", root_.get(), state);
    if (!IsHiddenRoot(top)) top_ = top;
    Actualise(); // the scroll bar has just got the range of other items
}
