#pragma once

#include "gui/core/style.h"

#include <unordered_map>

/// The small pictures beside the names of files. A folder may hold its own, a PNG file called
/// ".directoryicon", which counts for everything below it; all others go by their kind.
class TwFileIcons {
public:
    explicit TwFileIcons(const TwStyle& style) : style_(style) {}

    std::shared_ptr<const TwBitmap> GetFolderIcon(const TwString& path);
    std::shared_ptr<const TwBitmap> GetFileIcon(const TwString& name) const;
    /// Looks into the folders again.
    void Forget() { folders_.clear(); }

private:
    using Icon = std::shared_ptr<const TwBitmap>;

    Icon GetIcon(TwFileKind kind) const { return {Icon(), style_.GetFileIcon(kind)}; } // it outlives windows
    Icon FindIcon(const TwString& folder);
    Icon LoadIcon(const TwString& path) const;

    const TwStyle& style_;
    std::unordered_map<std::string, Icon> folders_; // null: it has none
};
