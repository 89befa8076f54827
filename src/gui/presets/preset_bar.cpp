#include "gui/presets/preset_bar.h"

#include "gui/core/caption_button.h"

TwPresetBar::TwPresetBar(TwControl& control, TwPresetManager& manager, TwPresetRow row, Random random)
    : control_(control), manager_(manager), row_(std::move(row)) {
    const auto add = [&](const char* name, TwContent content, const char* help) -> TwCaptionButton& {
        auto button = std::make_unique<TwCaptionButton>(TwString::Literal(name), std::move(content));
        button->helpText = Translate(TwString::Literal(help));
        TwCaptionButton& added = *button;
        control.AddCaptionButton(std::move(button));
        return added;
    };
    if (random == Random::Yes) {
        TwCaptionButton& button =
            add("Random", TextContent(Translate("Random")),
                "<name>Random button</name> generates random settings using existing presets.");
        button.OnClick.Connect<&TwPresetBar::OnRandom>(this);
        button.separated = true;
    }
    add("presetbutton", TextAndIconContent(Translate("Presets"), TwStdIcon::Process),
        "<name>Presets button</name> displays a window where you can load and manage available presets. Hold "
        "<control>Ctrl</control> to load a random preset instead.")
        .OnClick.Connect<&TwPresetBar::OnPresets>(this);
    add("presetprevious", IconContent(TwStdIcon::Left),
        "<name><img icon=left> button</name> loads previous preset.")
        .OnClick.Connect<&TwPresetBar::OnPrevious>(this);
    TwCaptionButton& next = add("presetnext", IconContent(TwStdIcon::Right),
                                "<name><img icon=right> button</name> loads next preset.");
    next.OnClick.Connect<&TwPresetBar::OnNext>(this);
    next.separated = true;
}

TwPresetWindow& TwPresetBar::MakeWindow() {
    window_ = std::make_unique<TwPresetWindow>(control_.GetWindow(), manager_, row_);
    return *window_;
}

void TwPresetBar::OpenWindow() {
    MakeWindow().ShowWindow(); // again when the editor comes back with it
    if (onOpened) onOpened();
}

void TwPresetBar::OnPresets(const TwOnItemParams<TwCaptionButton*>&) {
    if (control_.GetGui().GetPointer().state & TwSystemEvent::Ctrl)
        manager_.LoadRandomPreset();
    else
        OpenWindow();
}
