#pragma once

#include "core/string.h"
#include "gui/draw/bitmap.h"

#include <set>
#include <string>

class TwStream;

/// The pictures that belong to one document, in a folder of their own. Files of the same names that older
/// documents left there are replaced, and nothing else is touched.
class TwDocumentationPictures {
public:
    explicit TwDocumentationPictures(TwString folder) : folder_(std::move(folder)) {}

    /// Stores a part of a picture, such as one control of a window, as a PNG file and returns the name of the
    /// file, which starts with `name`. After a thousand pictures of one name the last one is replaced. An
    /// empty picture gives no file and no name.
    TwString Save(const TwBitmap& window, const TwRect& area, const TwString& name);

private:
    const TwString folder_;
    std::set<std::string> names_;
};

/// Writes what a file holds to `out`. Nothing happens when there is no such file.
void AppendFileToStream(const TwString& path, TwStream& out);
