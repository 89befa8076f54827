#include "editor/product/product_style.h"

#include "core/exception.h"
#include "core/file.h"
#include "core/sync.h"
#include "gui/pictures/built_in_style.h"
#include "module/module.h"

#include <atomic>

namespace {

TwString GetSettingsPath() { return CombinePaths(TwModule::Get()->GetOwnDataPath(), "Style.cfg"); }

TwXMLItem GetFirstSettings() {
    TwXMLItem settings("StyleConfiguration");
    for (const auto& [name, value] : {std::pair("Style", "Silver"),
                                      {"maincolor0", "8787507C"},
                                      {"maincolor1", "F9A002FF"},
                                      {"maincolor2", "E7DE81DC"},
                                      {"maincolor3", "2CE312FF"}})
        settings.SetAttribute(TwString::Literal(name), TwString::Literal(value));
    return settings;
}

// What the editors of the process have in common.
TwLock lock;
std::unique_ptr<const TwXMLItem> shared; // null until the first one asks
std::atomic<uint32_t> sharedRevision = 1;

std::pair<TwXMLItem, uint32_t> GetSettings() {
    const TwLockGuard guard(lock);
    if (!shared) {
        TwModule::CallAtEnd([] { shared.reset(); });
        auto settings = std::make_unique<TwXMLItem>();
        try {
            settings->LoadFromFile(GetSettingsPath());
        } catch (const TwException&) {
            *settings = GetFirstSettings();
        }
        shared = std::move(settings);
    }
    return {*shared, sharedRevision};
}

} // namespace

ProductStyle::ProductStyle() {
    const auto [settings, revision] = GetSettings();
    revision_ = revision;
    Load(settings);
}

void ProductStyle::Load(const TwXMLItem& settings) {
    for (const TwXMLItem& choice : {settings, GetFirstSettings()}) {
        try {
            style.LoadSettings(choice);
            return style.LoadDefinition();
        } catch (const TwException&) { // the next one
        }
    }
    TwMemoryStream file;
    file.AttachExternal(GetBuiltInStyle().data(), int(GetBuiltInStyle().size()));
    style.LoadDefinitionFromStream(file, "Silver");
    style.TwBaseStyle::LoadSettings(settings);
    style.LoadDefinition();
}

void ProductStyle::Share() {
    auto settings = std::make_unique<TwXMLItem>("StyleConfiguration");
    style.SaveSettings(*settings);
    const TwLockGuard guard(lock);
    shared = std::move(settings);
    revision_ = ++sharedRevision;
}

void ProductStyle::Save() { GetSettings().first.SaveToFile(GetSettingsPath(), false); }

bool ProductStyle::Update() {
    if (revision_ == sharedRevision) return false;
    const auto [settings, revision] = GetSettings();
    revision_ = revision;
    Load(settings);
    return true;
}
