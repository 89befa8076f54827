#include "gui/help/documentation_files.h"

#include "core/file.h"
#include "core/formatter.h"
#include "io/file_stream.h"
#include "io/memory_stream.h"
#include "io/save_file.h"

TwString SaveDocumentationImage(const TwBitmap& window, const TwRect& area, const TwString& name,
                                const TwString& folder) {
    if (window.IsEmpty()) return {};
    TwBitmap part({area.right - area.left + 1, area.bottom - area.top + 1}, true);
    part.CopyRect({0, 0, part.GetWidth() - 1, part.GetHeight() - 1}, window, {area.left, area.top});
    // Nobody cares for the alpha of a window until it is a picture.
    const TwPixels pixels = part;
    for (int i = 0; i < part.GetWidth() * part.GetHeight(); ++i) pixels.pixels[i].alpha = 255;
    TwMemoryStream content;
    part.SavePNG(content);

    TwString base;
    for (int i = 0; i < name.Length() && base.Length() < 250 - folder.Length(); ++i)
        if (name[i] != u'/') base.AppendChar(name[i]);
    TwString file = base + ".png";
    for (int number = 0; number < 1000 && TwFile::Exists(CombinePaths(folder, file)); ++number)
        file = Format("{0}{1}.png", base, number);
    SaveFile(CombinePaths(folder, file), content);
    return file;
}

void AppendFileToStream(const TwString& path, TwStream& out) {
    if (!TwFile::Exists(path)) return;
    TwStdFileStream file(path, TwStdFileStream::ForReading);
    CopyStream(file, out);
}
