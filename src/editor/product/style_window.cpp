#include "editor/product/style_window.h"

#include "core/exception.h"
#include "core/words.h"
#include "gui/controls/button.h"
#include "gui/core/grid_layout.h"
#include "gui/core/panels.h"
#include "gui/core/side_layout.h"
#include "gui/dialogs/message_dialog.h"
#include "gui/graphs/color_button.h"
#include "gui/graphs/color_editor.h"
#include "gui/items/list_box.h"
#include "gui/style/attributes.h"
#include "gui/values/value_kinds.h"
#include "values/number_kinds.h"

StyleWindow::StyleWindow(TwWindow& owner, ProductStyle& style)
    : TwWindow(owner, "TwBaseStyleConfiguration", Translate("Style configuration")), style_(style) {
    saveSubControlState = false;
    SetHelpText(Translate("<name>Style configuration</name> makes all editors larger or smaller and gives "
                          "them other colours, so "
                          "that you can read them from where you play. You see each change at once."));
    SetCaptionType(TwCaptionType::Normal);
    style_.style.SaveSettings(before_);
    ReadFraction(before_, "ResizeX", scaleX_);
    ReadFraction(before_, "ResizeY", scaleY_);
    AddButtons();
    auto* const column = new TwLayoutVertical(this);
    auto* const warning = new TwStaticMultiLine(
        this, "warning",
        Translate("When you select different style, size of most control will change. However some of the "
                  "properties cannot be adjusted correctly, so the style will be fully updated after you "
                  "restart the "
                  "application."));
    warning->plastic = true;
    warning->layoutRatio.y = 0;
    column->AppendControl(warning);
    AddStyles();
    AddSizes();
    AddColors();
}

void StyleWindow::AddButtons() {
    auto* const row = new TwLayoutBottom(this);
    const auto add = [&](const char* name, TwStdIcon icon, TwModalValue value, const char* help) {
        auto* const button = new TwButton(this, TwString::Literal(name), IconContent(icon));
        button->modalValue = value;
        button->layoutRatio.y = 0;
        button->SetHelpText(Translate(TwString::Literal(help)));
        row->AppendControl(button);
        return button;
    };
    add("ok", TwStdIcon::Ok, TwModalValue::Ok,
        "<name><img icon=ok> button</name> accepts the settings and closes the window.");
    add("cancel", TwStdIcon::Cancel, TwModalValue::Cancel,
        "<name><img icon=cancel> button</name> cancels any changes.")
        ->onClick = [this] {
        if (isChanged_) Apply(before_);
    };
}

void StyleWindow::AddStyles() {
    styles_ = new TwListBox(this, "styles");
    styles_->SetCaption(Translate("Available styles"), TwCaptionType::Normal);
    styles_->minVisibleRows = 8;
    styles_->minimalClientSize.x = 300;
    TwListBox::Items items;
    int present = -1;
    for (const TwString& name : TwTexturedStyle::ListStyles()) {
        if (CompareNoCase(name, style_.style.GetStyleName()) == 0) present = int(items.size());
        items.push_back(std::make_unique<TwListBoxItem>(name));
    }
    styles_->SetItems(std::move(items));
    styles_->SetSelected(present);
    styles_->OnSelect.Connect<&StyleWindow::OnChosen>(this);
    GetLayouts().back()->AppendControl(styles_);
}

void StyleWindow::AddSizes() {
    auto* const panel = new TwPanel(this, "size");
    panel->SetCaption(Translate("Size"), TwCaptionType::Normal);
    panel->layoutRatio.y = 0;
    for (const auto& [label, name, scale] :
         {std::tuple("X", "resizex", &scaleX_), std::tuple("Y", "resizey", &scaleY_)}) {
        auto value = std::make_unique<TwValueStepPercents>(scale, 0.8, 2.0, 0.1);
        value->defaultValue = 1;
        auto* const tracker = new TwTracker(panel, TwString::Literal(name), std::move(value));
        tracker->layoutRatio.y = 0;
        tracker->OnNotify.Connect<&StyleWindow::OnChosen>(this);
        // It grows itself: as long as the mouse holds it, it would run away.
        tracker->onHold = [this, tracker](bool held) {
            isHeld_ = held;
            if (!held) tracker->PostNotify();
        };
        AddControlWithLabel(
            panel, TwContentData::FromText(TwString::Literal(label), TwTextMiddle | TwTextSingleLine),
            tracker);
    }
    GetLayouts().back()->AppendControl(panel);
}

void StyleWindow::AddColors() {
    auto* const panel = new TwPanel(this, "colors");
    panel->SetCaption(Translate("Color settings"), TwCaptionType::Normal);
    panel->layoutRatio.y = 0;
    new TwLayoutGrid(panel, 4);
    static constexpr const char* names[ColorCount] = {"General control background",
                                                      "Control title background", "Background of editors",
                                                      "Highlight of selectors"};
    for (int i = 0; i < ColorCount; ++i) {
        colors_[i] = style_.style.GetMainColor(i);
        auto* const button =
            new TwColorSelectButton(panel, "maincoloreditor" + TwString::FromInt32(i), &colors_[i]);
        button->minimalClientSize = {72, 32};
        button->enableSaveState = false;
        button->SetHelpText(
            Translate("<name>Color button</name> shows a color editor to configure particular color."));
        button->OnNotify.Connect<&StyleWindow::OnChosen>(this);
        AddControlWithLabel(
            panel,
            TwContentData::FromText(Translate(TwString::Literal(names[i])), TwTextMiddle | TwTextSingleLine),
            button);
    }
    GetLayouts().back()->AppendControl(panel);
}

void StyleWindow::OnChosen(const TwOnNotifyParams&) {
    if (isHeld_) return;
    TwXMLItem settings("StyleConfiguration");
    style_.style.SaveSettings(settings);
    if (const TwItem* const chosen = styles_->GetFocusedItem())
        settings.SetAttribute("Style", chosen->GetId());
    for (int i = 0; i < ColorCount; ++i)
        settings.SetAttribute("maincolor" + TwString::FromInt32(i), FormatColor(colors_[i]));
    settings.SetDoubleAttribute("ResizeX", scaleX_);
    settings.SetDoubleAttribute("ResizeY", scaleY_);
    Apply(settings);
}

void StyleWindow::Apply(const TwXMLItem& settings) {
    try {
        isChanged_ = true;
        if (styles_->GetFocusedItem())
            style_.style.LoadSettings(settings);
        else
            style_.style.TwBaseStyle::LoadSettings(settings);
        style_.style.LoadDefinition();
        style_.Share();
    } catch (const TwException& error) {
        ReportError(*this, error.message);
    }
}

/// However it is closed, also by the host.
bool StyleWindow::OnSystemEvent(const TwSystemEvent& event) {
    if (event.type == TwSystemEvent::Hidden && std::exchange(isChanged_, false)) {
        try {
            style_.Save();
        } catch (const TwException& error) {
            ReportError(*GetOwner(), error.message);
        }
    }
    return TwWindow::OnSystemEvent(event);
}
