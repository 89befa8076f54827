#include "prims/image.h"

#include <cstring>

namespace {

PrimsStatus check(const void* src, const void* dst, ImageSize size) {
    if (!src || !dst) return PrimsNullPointer;
    return size.width < 1 || size.height < 1 ? PrimsBadLength : PrimsOk;
}

void copyPixels(const uint8_t* src, ptrdiff_t srcStep, uint8_t* dst, ptrdiff_t dstStep, int bytes, int pixels,
                const uint8_t* mask) {
    for (ptrdiff_t i = 0; i < pixels; ++i)
        if (!mask || mask[i]) std::memmove(dst + i * dstStep, src + i * srcStep, size_t(bytes));
}

} // namespace

PrimsStatus ImageCopyRegion_u8x4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                 ImageSize size) {
    if (const PrimsStatus status = check(src, dst, size)) return status;
    for (ptrdiff_t row = 0; row < size.height; ++row)
        std::memmove(dst + row * dstStep, src + row * srcStep, size_t(size.width) * 4);
    return PrimsOk;
}

PrimsStatus ImageSetRegion_u8x4(const uint8_t* value, uint8_t* dst, int32_t dstStep, ImageSize size) {
    if (const PrimsStatus status = check(value, dst, size)) return status;
    uint32_t pixel;
    std::memcpy(&pixel, value, sizeof pixel);
    for (ptrdiff_t row = 0; row < size.height; ++row) {
        uint8_t* const start = dst + row * dstStep;
        for (ptrdiff_t x = 0; x < size.width; ++x) std::memcpy(start + 4 * x, &pixel, sizeof pixel);
    }
    return PrimsOk;
}

void ImageSetRow(const uint8_t* value, int bytes, uint8_t* dst, int pixels, const uint8_t* mask) {
    copyPixels(value, 0, dst, bytes, bytes, pixels, mask);
}
void ImageCopyRow(const uint8_t* src, int bytes, uint8_t* dst, int pixels, const uint8_t* mask) {
    copyPixels(src, bytes, dst, bytes, bytes, pixels, mask);
}
void ImageCopyChannels(const uint8_t* src, int srcStep, uint8_t* dst, int dstStep, int bytes, int pixels) {
    copyPixels(src, srcStep, dst, dstStep, bytes, pixels, nullptr);
}
