#include "plugin/frame/active_presets.h"

#include "core/exception.h"
#include "core/file.h"

std::vector<TwActivePreset> ReadActivePresets(const TwString& product) {
    std::vector<TwActivePreset> result;
    try {
        const TwString path =
            CombinePaths(TwFile::GetSystemPath(TwFile::UserDataPath), product + "presets.active");
        if (!TwFile::Exists(path)) return result;
        TwXMLItem root;
        root.LoadFromFile(path);
        const TwString prefix = root.GetAttribute("NamePrefix");
        for (TwXMLItemIterator i(&root, "preset"); i.Next();) {
            TwActivePreset& preset = result.emplace_back();
            preset.name = prefix + i.GetItem()->GetAttribute("Name");
            preset.preset.name = "preset";
            preset.preset.text = i.GetItem()->text;
            preset.preset.SetAttribute("compressed", "1");
        }
    } catch (const TwException&) {
        result.clear(); // the plug-in does without
    }
    return result;
}
