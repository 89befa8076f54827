#include "prims/image.h"

#include <gtest/gtest.h>

#include <numeric>
#include <vector>

namespace {

constexpr int step = 50; // rows that start at odd places and keep some bytes between them

TEST(ImageRegion, CopiesAndFillsOnlyTheRectangle) {
    std::vector<uint8_t> source(step * 5);
    std::iota(source.begin(), source.end(), uint8_t(1));
    const uint8_t value[] = {1, 2, 3, 4};
    for (int width = 1; width <= 11; ++width) {
        const ImageSize size = {width, 4};
        std::vector<uint8_t> copied(step * 5, 200), filled = copied, expectCopied = copied,
                                                    expectFilled = copied;
        for (int y = 0; y < size.height; ++y)
            for (int x = 0; x < 4 * width; ++x) {
                expectCopied[3 + y * step + x] = source[1 + y * (step - 1) + x];
                expectFilled[3 + y * step + x] = value[x % 4];
            }
        EXPECT_EQ(ImageCopyRegion_u8x4(&source[1], step - 1, &copied[3], step, size), PrimsOk);
        EXPECT_EQ(ImageSetRegion_u8x4(value, &filled[3], step, size), PrimsOk);
        EXPECT_EQ(copied, expectCopied) << width;
        EXPECT_EQ(filled, expectFilled) << width;
    }
}

TEST(ImageRegion, NegativeStepsWalkUp) {
    const uint8_t source[] = {1, 1, 1, 1, 2, 2, 2, 2, 3, 3, 3, 3};
    uint8_t result[12];
    EXPECT_EQ(ImageCopyRegion_u8x4(source, 4, result + 8, -4, {1, 3}), PrimsOk);
    EXPECT_EQ(result[0], 3);
    EXPECT_EQ(result[11], 1);
    EXPECT_EQ(ImageSetRegion_u8x4(source + 4, result + 8, -4, {1, 2}), PrimsOk);
    EXPECT_EQ(result[0], 3);
    EXPECT_EQ(result[4], 2);
}

TEST(ImageRegion, FaultyArgumentsAreTold) {
    uint8_t pixel[4] = {7, 7, 7, 7};
    const uint8_t value[4] = {};
    EXPECT_EQ(ImageCopyRegion_u8x4(nullptr, 4, pixel, 4, {0, 0}), PrimsNullPointer);
    EXPECT_EQ(ImageCopyRegion_u8x4(value, 4, pixel, 4, {0, 1}), PrimsBadLength);
    EXPECT_EQ(ImageSetRegion_u8x4(value, nullptr, 4, {1, 1}), PrimsNullPointer);
    EXPECT_EQ(ImageSetRegion_u8x4(value, pixel, 4, {1, -1}), PrimsBadLength);
    EXPECT_EQ(pixel[0], 7);
}

} // namespace
