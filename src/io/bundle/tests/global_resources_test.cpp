#include "io/bundle/global_resources.h"

#include "io/resources.h"

#include <gtest/gtest.h>

TEST(GlobalResources, HoldAllPictures) {
    TwResourceSolution resources;
    TwLoadGlobalResources(resources);
    int count = 0;
    for (const TwResourceSolution::Entry* entry : resources.GetEntries())
        count += entry->element->name != "resourceText";
    EXPECT_EQ(count, 28);

    const struct {
        const char* id;
        int width, height, size;
    } pictures[] = {{"LOGO", 32, 32, 4140},
                    {"MultiBandBypass1", 11, 11, 528},
                    {"Eqpeak", 26, 16, 1682},
                    {"eqeqpoint10", 19, 19, 1462}};
    for (const auto& [id, width, height, size] : pictures) {
        TwMemoryStream* stream = resources.GetResource(TwString::Literal(id))->GetMemoryStream();
        ASSERT_EQ(stream->GetSize(), size) << id;
        const uint8_t* tga = stream->GetData();
        EXPECT_EQ(tga[2], 2);
        EXPECT_EQ(tga[12], width);
        EXPECT_EQ(tga[14], height);
        int visible = 0;
        for (int i = 0; i < width * height; ++i) visible += tga[18 + 4 * i + 3] > 100;
        EXPECT_GT(visible, width) << id;
    }
}
