#include "editor/help/documentation_texts.h"

#include "gui/core/caption_button.h"
#include "gui/core/window.h"
#include "module/module.h"

namespace {

constexpr struct {
    const char *control, *file;
} Texts[] = {
    {"presetbutton", "FPresets"},
    {"EditButton", "FActivePresets"},
    {"ChannelMode", "FChannelMode"},
    {"settings", "FPluginSettings"},
    {"random", "FPluginRandom"},
    {"upsampling", "FUpsampling"},
    {"AGC", "FAGC"},
    {"presets", "FAHPresets"},
    {"Morph", "FAHMorphing"},
};

TwControl* Find(TwControl& control, const TwString& name) {
    if (control.GetName() == name) return &control;
    for (TwControl* child : control.GetChildren())
        if (TwControl* const found = Find(*child, name)) return found;
    return nullptr;
}

} // namespace

void SetDocumentationTexts(TwWindow& editor) {
    const TwModule& module = *TwModule::Get();
    if (const TwString text = module.LoadDocumentation("Ombrel"); !text.IsEmpty()) editor.SetHelpText(text);
    for (const auto& [name, file] : Texts) {
        const TwString text = module.LoadDocumentation(TwString::Literal(file));
        if (text.IsEmpty()) continue;
        for (const auto& button : editor.GetCaptionButtons())
            if (button->GetName() == TwString::Literal(name)) button->helpText = text;
        if (TwControl* const control = Find(editor, TwString::Literal(name))) control->SetHelpText(text);
    }
}
