#pragma once

#include "gui/draw/bitmap.h"
#include "io/resources.h"

#include <string>
#include <unordered_map>

/// A style file in memory: the document that describes a look, and the pictures, fonts and cursors that it
/// names. Pictures are decoded on first use and kept, so that other colours of the same look are ready at
/// once.
class TwStyleDefinition {
public:
    explicit TwStyleDefinition(TwStream& file);

    /// Null when there is none.
    std::shared_ptr<const TwBitmap> GetPicture(const TwString& id);

    TwResourceSolution resources;

private:
    struct Picture {
        TwResourceSolution::Entry* entry;
        std::shared_ptr<const TwBitmap> bitmap;
    };
    std::unordered_map<std::string, Picture> pictures_;
};
