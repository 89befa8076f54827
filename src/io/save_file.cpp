#include "io/save_file.h"

#include "core/exception.h"
#include "core/formatter.h"
#include "core/system_error.h"
#include "io/memory_stream.h"
#include "platform/error.h"
#include "platform/file.h"

#include <cerrno>

void SaveFile(const TwString& path, TwMemoryStream& content) {
    if (platform::saveFile(path.ToUtf8(), content.GetData(), content.GetSize())) return;
    const int reason = platform::lastError();
    if (reason == ENOSPC || reason == EDQUOT || reason == EFBIG || reason == EIO)
        throw TwException({}, Format(Translate("Error writing to file \"{0}\". Probably disk full."), path),
                          256);
    throw TwException({},
                      Format(Translate("File \"{0}\" could not be created. Make sure there is no "
                                       "write-protected file already existing."),
                             path),
                      257);
}

void KeepDamagedFile(const TwString& path) {
    const std::string name = path.ToUtf8();
    if (!platform::fileExists(name)) return;
    // Earlier ones are kept, too: the first may be the one with everything in it.
    std::string kept = name + ".damaged";
    for (int number = 2; platform::fileExists(kept); ++number)
        kept = name + ".damaged" + std::to_string(number);
    if (!platform::renameFile(name, kept)) ThrowSystemError(Format("Could not rename \"{0}\".", path));
}
