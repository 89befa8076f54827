// Rectangles of pixels with four bytes each, and rows of pixels of any size.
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

// Rows of pixels with `bytes` bytes each, which nothing checks. With a mask, one byte a pixel, only pixels
// whose mask is not 0 change.
void ImageSetRow(const uint8_t* value, int bytes, uint8_t* dst, int pixels, const uint8_t* mask = nullptr);
void ImageCopyRow(const uint8_t* src, int bytes, uint8_t* dst, int pixels, const uint8_t* mask = nullptr);
// Copies the first `bytes` bytes of each pixel and leaves the others. Steps count the bytes from one pixel to
// the next, so that this also moves a channel from an image to an array of its own, and back.
void ImageCopyChannels(const uint8_t* src, int srcStep, uint8_t* dst, int dstStep, int bytes, int pixels);
