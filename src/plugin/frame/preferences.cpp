#include "plugin/frame/preferences.h"

#include "core/exception.h"
#include "core/file.h"
#include "io/configuration.h"
#include "values/enum.h"
#include "values/units.h"

#include <algorithm>

namespace {

/// Nothing while the user has not chosen. Only the low byte of a stored number counts.
std::optional<bool> FindFlag(void (*load)(TwXMLItem& document), const TwString& key) {
    TwXMLItem document;
    load(document);
    const TwAttribute* chosen = document.FindAttribute(key);
    return chosen ? std::optional((chosen->value.ToInt64() & 0xFF) != 0) : std::nullopt;
}

void Set(TwConfiguration which, const TwString& key, const TwString& value) {
    ChangeConfiguration(which, [&](TwXMLItem& document) { document.SetAttribute(key, value); });
}

void SetFlag(const TwString& key, bool on) { Set(TwConfiguration::Plugin, key, on ? "1" : "0"); }

} // namespace

namespace TwPreferences {

bool GetSurroundMode() { return FindFlag(LoadPluginConfiguration, "Surround").value_or(false); }
void SetSurroundMode(bool on) { SetFlag("Surround", on); }
bool GetConfirmationEnabled() {
    return FindFlag(LoadPluginConfiguration, "ConfirmationEnabled").value_or(true);
}
void SetConfirmationEnabled(bool on) { SetFlag("ConfirmationEnabled", on); }

std::optional<bool> GetTabletMode() { return FindFlag(LoadPluginConfiguration, "TabletMode"); }
void SaveTabletMode(bool on) { SetFlag("TabletMode", on); }

bool GetAutomationCompatibilityMode() {
    return FindFlag(LoadGlobalConfiguration, "AutomationCompatibilityMode").value_or(true);
}
void SetAutomationCompatibilityMode(bool on) {
    Set(TwConfiguration::Global, "AutomationCompatibilityMode", on ? "1" : "0");
}

TwString GetStylePath() {
    return CombinePaths(TwFile::GetDirectory(GetGlobalConfigurationPath()), "Style.cfg");
}

void ResetStyle() {
    try {
        TwFile::Delete(GetStylePath());
    } catch (const TwException&) {
        // There was none.
    }
}

int GetEditorMode(int defaultMode) {
    TwXMLItem document;
    LoadGlobalConfiguration(document);
    const TwAttribute* chosen = document.FindAttribute("EditorMode");
    return chosen ? ParseEnum(TwVocabularyOf<EditorModeNames>, chosen->value) : defaultMode;
}

void SetEditorMode(int mode) {
    Set(TwConfiguration::Global, "EditorMode",
        TwVocabularyOf<EditorModeNames>.GetName(std::clamp<int>(mode, Sliders, Buttons)));
}

Size GetDefaultSize(const TwString& plugin) {
    TwXMLItem document;
    LoadGlobalConfiguration(document);
    const auto read = [&](const char* name) {
        const auto [x, y] = ParseIntPair(document.GetAttribute(TwString::Literal(name) + plugin));
        return std::pair(std::clamp(x, 0, 0x7fff), std::clamp(y, 0, 0x7fff));
    };
    const auto [width, height] = read("DefaultSize");
    const auto [scaleX, scaleY] = read("DefaultSizeScale");
    return {width, height, scaleX, scaleY};
}

void SetDefaultSize(const TwString& plugin, Size size) {
    ChangeConfiguration(TwConfiguration::Global, [&](TwXMLItem& document) {
        document.SetAttribute("DefaultSize" + plugin, FormatIntPair({size.width, size.height}));
        document.SetAttribute("DefaultSizeScale" + plugin, FormatIntPair({size.scaleX, size.scaleY}));
    });
}

void ResetDefaultSize(const TwString& plugin) {
    ChangeConfiguration(TwConfiguration::Global, [&](TwXMLItem& document) {
        document.RemoveAttribute("DefaultSize" + plugin);
        document.RemoveAttribute("DefaultSizeScale" + plugin);
    });
}

} // namespace TwPreferences
