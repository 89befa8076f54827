#include "plugin/frame/preferences.h"

#include "io/configuration.h"

#include <algorithm>
#include <iterator>

namespace {

constexpr const char* EditorModeNames[] = {"Sliders", "Knobs", "Buttons"};

/// Only the low byte of a stored number counts.
bool ToFlag(const TwString& text) { return (text.ToInt64() & 0xFF) != 0; }

bool GetFlag(const TwString& key, const TwString& missing) {
    TwXMLItem document;
    LoadPluginConfiguration(document);
    return ToFlag(document.GetAttribute(key, missing));
}

void Set(TwConfiguration which, const TwString& key, const TwString& value) {
    ChangeConfiguration(which, [&](TwXMLItem& document) { document.SetAttribute(key, value); });
}

void SetFlag(const TwString& key, bool on) { Set(TwConfiguration::Plugin, key, on ? "1" : "0"); }

} // namespace

namespace TwPreferences {

bool GetSurroundMode() { return GetFlag("Surround", "0"); }
void SetSurroundMode(bool on) { SetFlag("Surround", on); }
bool GetConfirmationEnabled() { return GetFlag("ConfirmationEnabled", "1"); }
void SetConfirmationEnabled(bool on) { SetFlag("ConfirmationEnabled", on); }

std::optional<bool> GetTabletMode() {
    TwXMLItem document;
    LoadPluginConfiguration(document);
    const TwAttribute* chosen = document.FindAttribute("TabletMode");
    return chosen ? std::optional(ToFlag(chosen->value)) : std::nullopt;
}
void SaveTabletMode(bool on) { SetFlag("TabletMode", on); }

int GetEditorMode(int defaultMode) {
    TwXMLItem document;
    LoadGlobalConfiguration(document);
    const TwAttribute* chosen = document.FindAttribute("EditorMode");
    if (!chosen) return defaultMode;
    const auto found =
        std::find_if(std::begin(EditorModeNames), std::end(EditorModeNames), [&](const char* name) {
            return CompareNoCase(TwString::Literal(name), chosen->value) == 0;
        });
    return found == std::end(EditorModeNames) ? Sliders : static_cast<int>(found - EditorModeNames);
}

void SetEditorMode(int mode) {
    Set(TwConfiguration::Global, "EditorMode",
        TwString::Literal(EditorModeNames[std::clamp<int>(mode, Sliders, Buttons)]));
}

Size GetDefaultSize(const TwString& plugin) {
    TwXMLItem document;
    LoadGlobalConfiguration(document);
    const TwString text = document.GetAttribute("DefaultSize" + plugin);
    int separator = text.FindChar(u',');
    if (separator < 0) separator = text.FindChar(u';');
    const auto number = [](const TwString& part) {
        return static_cast<int>(std::clamp<int64_t>(part.ToInt64(), 0, 0x7fff));
    };
    return {number(text), separator < 0 ? 0 : number(text.Mid(separator + 1, text.Length()))};
}

void SetDefaultSize(const TwString& plugin, Size size) {
    Set(TwConfiguration::Global, "DefaultSize" + plugin,
        TwString::FromInt32(size.width) + "," + TwString::FromInt32(size.height));
}

void ResetDefaultSize(const TwString& plugin) {
    ChangeConfiguration(TwConfiguration::Global,
                        [&](TwXMLItem& document) { document.RemoveAttribute("DefaultSize" + plugin); });
}

} // namespace TwPreferences
