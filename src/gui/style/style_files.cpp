#include "core/exception.h"
#include "core/file.h"
#include "core/file_enumerator.h"
#include "gui/style/attributes.h"
#include "gui/style/textured_style.h"
#include "io/file_stream.h"

static const TwString Extension("twrf");

// Of the user, or else of all users.
TwString TwTexturedStyle::GetStylesFolder() {
    const TwString name("TwTexturedStyles");
    const TwString own = CombinePaths(TwFile::GetSystemPath(TwFile::UserDataPath), name);
    return TwFile::Exists(own) ? own : CombinePaths(TwFile::GetSystemPath(TwFile::DataPath), name);
}

std::vector<TwString> TwTexturedStyle::ListStyles() {
    const TwString folder = GetStylesFolder();
    std::vector<TwString> names;
    if (!TwFile::IsDirectory(folder)) return names;
    TwList<TwFileFilter, 2> filter;
    filter.Append(std::make_unique<TwFileFilter>())->extensions.Append(Extension);
    TwFileEnumerator files(folder, false, true, &filter);
    for (TwFileEnumerator::Entry entry; files.Next(entry);)
        names.push_back(TwFile::GetNameWithoutExtension(entry.name));
    return names;
}

/// Those that it lacks are as the style's file has them.
static bool HasAllColors(const TwXMLItem& settings) {
    for (int i = 0; i < 4; ++i)
        if (!settings.FindAttribute(GetMainColorName(i))) return false;
    return true;
}

void TwTexturedStyle::LoadSettings(const TwXMLItem& settings) {
    const TwString folder = GetStylesFolder();
    const auto getPath = [&](const TwString& name) { return CombinePaths(folder, name + "." + Extension); };
    TwString name = settings.GetAttribute("Style");
    if (name.IsEmpty() || !TwFile::Exists(getPath(name))) name = "Default";
    if (!TwFile::Exists(getPath(name))) {
        const std::vector<TwString> names = ListStyles();
        if (names.empty())
            throw TwException(Translate("No styles are available. Please reinstall the software."));
        name = names.front();
    }
    // While the user drags a colour, the pictures and fonts of the style stay.
    if (!HasAllColors(settings) || !HasDefinition() || GetStyleName() != name) {
        TwStdFileStream file(getPath(name), TwStdFileStream::ForReading);
        LoadDefinitionFromStream(file, name);
    }
    TwBaseStyle::LoadSettings(settings);
}

void TwTexturedStyle::SaveSettings(TwXMLItem& settings) const {
    TwBaseStyle::SaveSettings(settings);
    settings.SetAttribute("Style", GetStyleName());
}
