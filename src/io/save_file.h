#pragma once

#include "core/string.h"
#include "platform/file.h"

class TwMemoryStream;
class TwXMLItem;

/// Makes `content` the whole content of a file. Whatever goes wrong, the file is either the old or the new
/// one, never half of it, and the failure is thrown. Every document that a user could miss is saved this way.
void SaveFile(const TwString& path, TwMemoryStream& content);

/// Held while a document is loaded, changed and saved: all other processes wait. Makes the document's folder
/// when it is missing. Throws when another program keeps the document for many seconds.
class TwFileChange {
public:
    explicit TwFileChange(const TwString& path);

private:
    platform::FileLock lock_;
};

/// Call this before saving over a file that exists but could not be loaded: it goes on as "name.damaged", so
/// that what it holds can still be rescued. Throws when that fails; then do not save. Does nothing when there
/// is no such file.
void KeepDamagedFile(const TwString& path);

/// The whole content of a file, to be read from its beginning.
void ReadFile(const TwString& path, TwMemoryStream& content);

/// False for a document that ends too early: its file was cut, or somebody is still copying it. It has loaded
/// as far as it goes, but before something is saved over it, `KeepDamagedFile` is due, too.
bool IsWholeDocument(TwMemoryStream& file, const TwXMLItem& loaded);
