#pragma once

#include "picture.h"

/// A picture that is part of the program itself, whatever style is chosen.
struct EmbeddedPicture {
    const char* element; // groups the pictures in the bundle
    TwString id;
    TwBitmap bitmap;
    bool withFooter;
};

/// `font` draws letters and digits; its size is changed.
std::vector<EmbeddedPicture> DrawEmbeddedPictures(TwFont& font);

/// A spectrum bent into a ring, on a ground of 32 x 32 units.
TwBitmap DrawLogo(double scale);
