#pragma once

#include "core/string.h"
#include "gui/draw/bitmap.h"

class TwStream;

/// Stores a part of a picture, such as one control of a window, as a PNG file in a folder and returns the
/// name of the file. It starts with `name` and is new there, unless a thousand files have that name already:
/// then the last one is replaced. An empty picture gives no file and no name.
TwString SaveDocumentationImage(const TwBitmap& window, const TwRect& area, const TwString& name,
                                const TwString& folder);

/// Writes what a file holds to `out`. Nothing happens when there is no such file.
void AppendFileToStream(const TwString& path, TwStream& out);
