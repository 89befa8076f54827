#pragma once

#include "gui/core/panels.h"
#include "gui/core/window.h"
#include "gui/items/list_box.h"
#include "gui/items/tree.h"

class TwSplitter;

/// Lets the user pick one of many names: a tree of groups, and beside it what is in the selected one. Without
/// groups there is only a list.
class TwStringListBoxWithTree : public TwPanel {
public:
    /// `rootText` names the group of those that have none.
    TwStringListBoxWithTree(TwControl* parent, const TwString& name, const TwString& rootText);

    /// The names of its groups, the outermost first, and its own. `data` tells it from the others.
    void AddString(const std::vector<TwString>& path, int64_t data);
    /// Throws when there is none with these data.
    void SetCurrentItem(int64_t data);
    std::optional<int64_t> GetCurrentItem() const;

    /// Somebody wants to have the selected one at once.
    TwEvent<TwOnNotifyParams> OnChosen;

protected:
    void OnResized() override;

private:
    struct Entry {
        TwTreeItem* group;
        TwString name;
        int64_t data;
    };

    TwListBox& GetList() const;
    void FillList();
    /// Closing one may select it, which is no event of its own.
    void OnGroupOpened() {
        if (tree_->GetSelectedItem() != shownGroup_) FillList();
    }
    void OnRowChosen() { Post(OnChosen); }

    TwSplitter* splitter_;
    TwTreeControl* tree_;
    TwListBox *list_, *onlyList_;
    std::vector<Entry> entries_;
    const TwTreeItem* shownGroup_ = nullptr;
    bool isFilled_ = false;
};

/// Asks for one of many names. After `ShowModal` has told "Ok", `list` has the answer.
class TwStringListBoxWithTreeWindow : public TwWindow {
public:
    TwStringListBoxWithTreeWindow(TwWindow& owner, const TwString& name, const TwString& title,
                                  const TwString& rootText);

    TwStringListBoxWithTree* const list;
};
