#include "gui/help/page.h"

#include "gui/controls/check_grid.h"
#include "gui/controls/progress_bar.h"
#include "gui/controls/splitter.h"
#include "gui/dialogs/file_selector.h"
#include "gui/edit/combo_edit.h"
#include "gui/graphs/graph_editor.h"
#include "gui/graphs/vector_editor.h"
#include "gui/graphs/zoomer.h"
#include "gui/items/list_box.h"
#include "gui/items/tab_set.h"
#include "gui/items/tree.h"
#include "gui/values/value_kinds.h"

#include <span>

namespace {

using Test = bool (*)(const TwControl&);

struct Line {
    const char* text;
    Test applies = nullptr; // always
};

template<class T> bool Is(const TwControl& control) { return dynamic_cast<const T*>(&control) != nullptr; }

template<class T, class F> bool Check(const TwControl& control, F condition) {
    const auto* const special = dynamic_cast<const T*>(&control);
    return special && condition(*special);
}
bool IsInterval(const TwControl& control) {
    return Check<TwTracker>(control, [](auto& tracker) { return tracker.GetValue(true) != nullptr; });
}
bool IsMultiSelect(const TwControl& control) {
    return Check<TwListBox>(control, [](auto& list) { return list.multiSelect; });
}
bool HasMovableItems(const TwControl& control) {
    return Check<TwListBox>(control, [](auto& list) { return list.itemMovable; });
}
bool CanZoom(const TwControl& control) {
    return Check<TwGraphEditor>(control, [](auto& editor) { return editor.canZoomX || editor.canZoomY; });
}
bool CanZoomBothWays(const TwControl& control) {
    return Check<TwGraphEditor>(control, [](auto& editor) { return editor.canZoomX && editor.canZoomY; });
}
bool IsNoValueButton(const TwControl& control) { return !Is<TwValueButton>(control); }

constexpr Line EditLines[] = {
    {"<control>Shift+arrows/home/end</control> modifies selection."},
    {"<control>Ctrl+C</control> copies selected text to clipboard."},
    {"<control>Ctrl+V</control> pastes text from clipboard replacing selected text or inserting it into "
     "current cursor position."},
    {"<control>Ctrl+A</control> selects the whole text."},
    {"<control>Ctrl+Tab</control> inserts a tabulator character. This combination is provided because tab "
     "key alone moves keyboard focus to the next control."},
    {"<control>Up, Down or Space key</control> or a click on the button shows the menu.", Is<TwComboEdit>},
};

constexpr Line SwitcherLines[] = {
    {"<control>Left mouse button</control> shows a menu with list of all possible values. This function "
     "might be unavailable in certain cases when the number of possible values is too high."},
    {"<control>Up</control> and <control>down</control> arrow keys, <control>buttons</control> in the "
     "control and <control>mouse-wheel</control> increase or decrease the value."},
};

constexpr Line IntervalLines[] = {
    {"<control>Click/drag using left mouse button</control> to change the bottom limit."},
    {"<control>Shift + left mouse button</control> lets you edit the bottom value as text."},
    {"<control>Click/drag using right mouse button</control> to change the top limit."},
    {"<control>Shift + right mouse button</control> lets you edit the top value as text."},
    {"<control>Mouse wheel</control>, <control>arrow keys</control> and vertical drag using <control>middle "
     "mouse button</control> or using <control>left mouse button while holding Ctrl</control> modifies the "
     "bottom limit more accurately."},
    {"<control>Esc or Backspace keys</control> restore the original value when hit during dragging."},
    {"<control>Home key</control> configures minimal possible value, conversely <control>End key</control> "
     "setups maximal one to the bottom limit. Hold <control>Alt key</control> to apply remarked tasks to "
     "the top limit."},
};

constexpr Line ValueLines[] = {
    {"<control>Click/drag using left mouse button</control> to change the value."},
    {"<control>Right mouse button</control> selects default value."},
    {"<control>Mouse wheel</control>, <control>arrow keys</control> and vertical drag using <control>middle "
     "mouse button</control> or using <control>left mouse button while holding Ctrl</control> modifies the "
     "value more accurately."},
    {"<control>Home key</control> configures minimal possible value, conversely <control>end key</control> "
     "setups a maximal one."},
    {"<control>Esc or Backspace keys</control> restore the original value when hit during dragging.",
     IsNoValueButton},
    {"<control>Shift + left mouse button</control> lets you edit the value as text.", IsNoValueButton},
    {"<control>Shift + left mouse button</control> or <control>double-click using left mouse "
     "button</control> lets you edit the value as text.",
     Is<TwValueButton>},
};

constexpr Line ZoomerLines[] = {
    {"<control>Plus (+) button</control> zooms-in."},
    {"<control>Minus (-) button</control> zooms-out."},
    {"<control>Slash (/) button</control> zooms to default ratio, which typically means full zoom-out."},
};

constexpr Line TabSetLines[] = {
    {"<control>Left mouse button</control> selects a tab."},
    {"<control>Right mouse button</control> shows a menu containing all of the tabs. This can be useful "
     "when there are too many of them and cannot fit in the control."},
    {"<control>Left and right arrows</control> select neighboring tab."},
    {"Click on one of the buttons on the border to scroll in the control and show currently invisible "
     "tabs."},
};

constexpr Line SplitterLines[] = {
    {"<control>Drag a separator</control> to resize a row or column."},
    {"<control>Drag a crossing of two separators</control> to resize all affected rows and columns."},
};

constexpr Line CheckGridLines[] = {
    {"<control>Left mouse button</control> click and drag turns the items on."},
    {"<control>Right mouse button</control> click and drag turns the items off. You can also use the "
     "<control>left mouse button while holding ctrl key</control>."},
};

constexpr Line GraphEditorLines[] = {
    {"<control>Zoomers</control> below and on the right control zoom and position of the view.", CanZoom},
    {"<control>Mouse wheel</control> zooms in or out. Alternatively you can zoom in using <control>Alt + "
     "right button double click</control> and out using <control>Alt + left button double click</control>. "
     "You can also use keyboard <control>numbers 0 to 9</control> to quickly set zoom level.",
     CanZoomBothWays},
    {"<control>Drag a rectangle using the left mouse button while holding Alt</control> zooms into the "
     "selected rectangle if possible.",
     CanZoomBothWays},
    {"<control>Drag using the left mouse button while holding Alt and Ctrl</control> to scroll the view. "
     "This is not possible when zoomed all the way out.",
     CanZoomBothWays},
};

constexpr Line ListLines[] = {
    {"<control>Left mouse button</control> selects an item. If you click on a check-box, the item will be "
     "checked/unchecked."},
    {"<control>Left mouse button drag</control> changes the order of items by moving selected item(s).",
     HasMovableItems},
    {"<control>Mouse-wheel</control> scrolls the view."},
    {"<control>Arrow keys</control>, <control>page-up</control> and <control>page-down</control> move the "
     "selection."},
    {"<control>Space</control> checks or unchecks selected item(s)."},
    {"<control>Home</control> key selects the first item, <control>End</control> selects the last one."},
    {"<control>Click with Ctrl</control> switches items selection state.", IsMultiSelect},
    {"<control>Click with Shift</control> selects all items from the clicked one to the selected one.",
     IsMultiSelect},
};

constexpr Line TreeLines[] = {
    {"<control>Left mouse button</control> selects an item. If you click on a check-box, the item will be "
     "checked/unchecked."},
    {"<control>Mouse-wheel</control>, <control>up</control> and <control>down</control> arrow keys, "
     "<control>page-up</control> and <control>page-down</control> move the selection."},
    {"<control>Enter</control> opens/closes selected item."},
    {"<control>Space</control> checks or unchecks selected item."},
    {"<control>Home</control> key selects the topmost item, <control>End</control> selects the last one."},
};

constexpr char TrackerDescription[] =
    "Tracker, also called slider, is an alternative to the common knob. It is small, easy to use and capable "
    "of high precision, and in most cases it shows the edited value as text, or in a similar way, at the "
    "same time.";

constexpr Line VectorLines[] = {
    {"<control>Click/drag using left mouse button</control> to set the vector direction."},
};

struct Kind {
    Test fits;
    const char* title;
    const char* description;
    std::span<const Line> lines;
};

/// The first one that fits holds, so special kinds stand before what they are made from.
constexpr Kind Kinds[] = {
    {Is<TwProgressBar>,
     "Progress-bar",
     "Progressbar shows state during a time consuming operation. The operation shall finish when the "
     "percentage reaches 100%.",
     {}},
    {Is<TwComboEdit>, "Combo-edit",
     "Combo-edit control is editable like normal editor, however you can use button located on the right "
     "side to show a menu containing predefined values ",
     EditLines},
    {Is<TwEdit>, "Edit",
     "Edit control provides standard way to specify any kind of text string. It can have limited length or "
     "limited set of allowed characters. ",
     EditLines},
    {Is<TwSwitcher>, "Switcher",
     "Switcher is an alternative to tracker or knob controls, but it has only a limited set of values.",
     SwitcherLines},
    {IsInterval, "Interval tracker", TrackerDescription, IntervalLines},
    {Is<TwTracker>, "Tracker", TrackerDescription, ValueLines},
    {Is<TwRotator>, "Knob", "Knob is an alternative to trackers, which simulates physical knobs.",
     ValueLines},
    {Is<TwValueButton>, "Value button",
     "Value button is an alternative to the tracker, whose main advantage is its small size. In some cases "
     "the button only serves as an item to click, which shows a menu; the mouse wheel and all the rest work "
     "there, too.",
     ValueLines},
    {Is<TwZoomer>, "Zoomer", "Zoomer provides a simple way to zoom and move in an enlargeable view. ",
     ZoomerLines},
    {Is<TwTabSet>, "Tab-set",
     "Tab-set is typically used whereever there is too much to edit, but not enough space to fit. It can be "
     "also used to switch between possible alternatives.",
     TabSetLines},
    {Is<TwFileSelector>,
     "File selector",
     "File selector contains a directory tree you use to move across the file system. In many cases the "
     "range is limited to a subtree to maintain better organisation. Next to the tree you can see list of "
     "files present in selected directory. There is a splitter between both of them you can use to change "
     "size of both of the lists.",
     {}},
    {Is<TwSplitter>, "Splitter", "Splitter is typically used to subdivide an area between multiple editors. ",
     SplitterLines},
    {Is<TwCheckGrid>, "Check grid", "Check grid controls a grid of on/off values.", CheckGridLines},
    {Is<TwGraphEditor>, "Graph editor", "Graph editor will show and edit one or more graphs.",
     GraphEditorLines},
    {Is<TwVector2DEditor>, "Vector editor", "Vector editor is a simple control used to specify a 2D vector.",
     VectorLines},
    {IsMultiSelect, "Multi-selection listbox", "", ListLines},
    {Is<TwListBox>, "Listbox", "", ListLines},
    {Is<TwTreeControl>, "Tree-control", "", TreeLines},
};

TwString Say(const char* text) { return Translate(TwString::Literal(text)); }

} // namespace

void TwHelpPage::Add(const TwControl& control) {
    if (!control.GetHelpText().IsEmpty()) info = control.GetHelpText();
    for (const Kind& kind : Kinds) {
        if (!kind.fits(control)) continue;
        title = Say(kind.title);
        if (*kind.description) description = Say(kind.description);
        for (const Line& line : kind.lines)
            if (!line.applies || line.applies(control)) lines.push_back(Say(line.text));
        break;
    }
    if (const TwControl::HelpKind* const kind = control.GetHelpKind()) {
        title = Say(kind->title);
        description = Say(kind->description);
    }
    if (const auto* const editor = dynamic_cast<const TwGraphEditor*>(&control))
        for (const TwGraph* graph : editor->GetGraphs())
            for (const char* line : graph->GetHelpLines()) lines.push_back(Say(line));
}

TwHelpPage TwHelpPage::Gather(TwControl*& control) {
    TwHelpPage page;
    for (; control->useParentHelp && control->GetParent(); control = control->GetParent()) page.Add(*control);
    page.Add(*control);
    return page;
}
