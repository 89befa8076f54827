#include "presets/manager.h"

#include "core/exception.h"
#include "core/random.h"
#include "presets/tree.h"
#include "values/store_relaxed.h"

#include <utility>

TwPresetManager::TwPresetManager(const TwString& name, TwPresetTarget target,
                                 TwRelaxed<int32_t>& currentIndex)
    : name(name), target(std::move(target)), document(TwPresetDocument::Get(name)),
      currentIndex_(currentIndex) {}

void TwPresetManager::StoreCurrentPresetIndex(const TwStoreContext& context) {
    StoreInt(context, "CurrentPresetIndex", currentIndex_, 0, TwStoreContext::KeepMissing);
}

bool TwPresetManager::Fits(const TwXMLItem& preset) const {
    if (target.named && !preset.FindAttribute("name")) return false;
    return !target.fits || target.fits(preset);
}

// --- Loading -----------------------------------------------------------------------------------------------

bool TwPresetTarget::LoadOrRestore(TwXMLItem& content) const {
    if (content.GetAttributes().IsEmpty() && content.GetSubItems().IsEmpty() && content.text.IsEmpty())
        return false;
    TwXMLItem before("preset");
    save(before);
    try {
        return load(content);
    } catch (...) {
        try {
            restore ? restore(before) : void(load(before));
        } catch (...) {
            SwallowException("TwPresetTarget::LoadOrRestore");
        }
        throw;
    }
}

bool TwPresetManager::Load(TwXMLItem& content) {
    // Settings carry the index that was current when they were stored; ours stays.
    const struct KeepIndex {
        explicit KeepIndex(TwPresetManager& manager) : manager(manager), index(manager.GetCurrentIndex()) {}
        ~KeepIndex() { manager.SetCurrentIndex(index); }
        TwPresetManager& manager;
        const int index;
    } keep(*this);
    const bool loaded = target.LoadOrRestore(content);
    if (loaded) ++applied;
    return loaded;
}

bool TwPresetManager::ApplyPreset(const TwXMLItem& preset) {
    TwXMLItem content;
    LoadPresetData(preset, content);
    return Load(content);
}

/// Begins at `index` and goes on until a preset loads.
bool TwPresetManager::LoadFrom(const TwList<TwXMLItem*>& presets, int index, int direction) {
    const int count = presets.Count();
    for (int i = 0; i < count; ++i) {
        try {
            if (Fits(*presets[index]) && ApplyPreset(*presets[index])) {
                SetCurrentIndex(index);
                return true;
            }
        } catch (const TwException&) {
            // Nobody shall be stuck in front of a damaged one.
        }
        index = (index + direction + count) % count;
    }
    return false;
}

bool TwPresetManager::LoadNextPreset(int step, const TwPresets& presets) {
    const TwList<TwXMLItem*> all = CollectPresets(*presets);
    if (all.IsEmpty()) return false;
    int64_t index = int64_t{GetCurrentIndex()} + step;
    if (index < 0) index = std::max<int64_t>(index + 100 * int64_t{all.Count()}, 0);
    return LoadFrom(all, static_cast<int>(index % all.Count()), step < 0 ? -1 : 1);
}

bool TwPresetManager::LoadRandomPreset() {
    const TwPresets presets = LoadPresets();
    const TwList<TwXMLItem*> all = CollectPresets(*presets);
    TwList<int> choice;
    for (int i = 0; i < all.Count(); ++i)
        if (Fits(*all[i])) choice.Append(i);
    if (choice.IsEmpty()) return false;
    return LoadFrom(all, choice[static_cast<int>((SharedRandom().Next() >> 16) % choice.Count())], 1);
}

bool TwPresetManager::LoadPresetAt(int index) {
    const TwPresets presets = LoadPresets();
    const TwList<TwXMLItem*> all = CollectPresets(*presets);
    if (index < 0 || index >= all.Count() || !ApplyPreset(*all[index])) return false;
    SetCurrentIndex(index);
    return true;
}

int TwPresetManager::GetPresetCount() { return CollectPresets(*LoadPresets()).Count(); }

// --- Storing -----------------------------------------------------------------------------------------------

std::unique_ptr<TwXMLItem> TwPresetManager::MakePreset(const TwString& newName, const TwXMLItem* old) {
    auto preset = std::make_unique<TwXMLItem>("preset");
    if (target.named) preset->SetAttribute("name", newName);
    if (old)
        for (const char* kept : {"name", "ExchangeIndex"})
            if (const TwAttribute* attribute = old->FindAttribute(TwString::Literal(kept)))
                preset->SetAttribute(attribute->name, attribute->value);
    target.save(*preset);
    if (preset->FindAttribute("name")) CompressPreset(*preset);
    return preset;
}

void TwPresetManager::StoreNewPreset(const TwString& newName) {
    const std::unique_ptr<TwXMLItem> preset = MakePreset(newName, nullptr);
    document->Change([&](TwXMLItem& root) {
        *root.AddSubItem(preset->name) = *preset;
        return true;
    });
}

bool TwPresetManager::AddPreset(const TwXMLItem& folder, const TwString& newName) {
    const std::unique_ptr<TwXMLItem> preset = MakePreset(newName, nullptr);
    return ChangePreset([&](TwXMLItem& root) {
        TwXMLItem* found = FindFolderAgain(root, folder);
        TwXMLItem* item = found ? found->AddSubItem(preset->name) : nullptr;
        if (item) *item = *preset;
        return item;
    });
}

bool TwPresetManager::ReplacePreset(const TwXMLItem& old) {
    const std::unique_ptr<TwXMLItem> preset = MakePreset({}, &old);
    return ChangePreset([&](TwXMLItem& root) {
        TwXMLItem* item = FindPresetAgain(root, old);
        if (item) *item = *preset;
        return item;
    });
}

bool TwPresetManager::ReplaceCurrentPreset() {
    const TwPresets presets = LoadPresets();
    const TwList<TwXMLItem*> all = CollectPresets(*presets);
    const int index = GetCurrentIndex();
    return index >= 0 && index < all.Count() && ReplacePreset(*all[index]);
}

/// `change` returns the preset that becomes the current one, or null when there was nothing to do.
template<class F> bool TwPresetManager::ChangePreset(const F& change) {
    int position = -1;
    document->Change([&](TwXMLItem& root) {
        TwXMLItem* preset = change(root);
        if (preset) position = CollectPresets(root).IndexOf(preset);
        return preset != nullptr;
    });
    if (position < 0) return false;
    SetCurrentIndex(position);
    return true;
}
