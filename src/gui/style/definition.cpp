#include "gui/style/definition.h"

static std::string GetKey(const TwString& id) { return id.ToLower().ToUtf8(); }

TwStyleDefinition::TwStyleDefinition(TwStream& file, const TwString& name) : name(name) {
    resources.Load(file);
    for (TwResourceSolution::Entry* entry : resources.GetEntries())
        pictures_.try_emplace(GetKey(entry->id), Picture{entry, nullptr});
}

std::shared_ptr<const TwBitmap> TwStyleDefinition::GetPicture(const TwString& id) {
    const auto found = pictures_.find(GetKey(id));
    if (found == pictures_.end()) return nullptr;
    Picture& picture = found->second;
    if (!picture.bitmap) {
        auto bitmap = std::make_shared<TwBitmap>();
        if (picture.entry->compressed)
            bitmap->LoadTGA(*resources.Open(id), false);
        else
            bitmap->LoadTGA(*picture.entry->GetMemoryStream(), false);
        picture.bitmap = std::move(bitmap);
    }
    return picture.bitmap;
}
