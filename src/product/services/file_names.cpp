#include "product/services/file_names.h"

#include "presets/tree.h"

#include <algorithm>

bool RemoveFolders(TwXMLItem& item) {
    bool hasChanged = false;
    if (IsPreset(item) && item.FindAttribute("compressed")) {
        TwXMLItem content;
        LoadPresetData(item, content);
        if (!RemoveFolders(content)) return false;
        CompressPreset(content);
        for (const char* const part : {"name", "compressed"})
            item.SetAttribute(TwString::Literal(part), content.GetAttribute(TwString::Literal(part)));
        item.text = content.text;
        return true;
    }
    for (const TwAttribute* const attribute : item.GetAttributes()) {
        // Other systems have other separators.
        const TwString path = attribute->value;
        const int folder = std::max(path.ReverseFindChar(u'/'), path.ReverseFindChar(u'\\'));
        if (folder < 0 || attribute->name.FindNoCase("Path") < 0) continue;
        item.SetAttribute(attribute->name, path.Mid(folder + 1));
        hasChanged = true;
    }
    for (TwXMLItem* const part : item.GetSubItems()) hasChanged |= RemoveFolders(*part);
    return hasChanged;
}
