// Rectangles of pixels with four bytes each.
//
// Steps count the bytes from the start of one row to the start of the next; a negative one walks up an image
// whose last row comes first. Rows may start at any address.
#pragma once

#include "prims/prims.h"

struct ImageSize {
    int32_t width, height;
};

PrimsStatus ImageCopyRegion_u8x4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                 ImageSize size);

// Every pixel receives the four bytes at `value`, in their order.
PrimsStatus ImageSetRegion_u8x4(const uint8_t* value, uint8_t* dst, int32_t dstStep, ImageSize size);
