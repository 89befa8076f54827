#include "gui/help/documentation_files.h"

#include "core/file.h"
#include "io/memory_stream.h"

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

TEST(DocumentationFiles, PicturesGetNamesOfTheirOwn) {
    char pattern[] = "/tmp/pictures-XXXXXX";
    ASSERT_TRUE(mkdtemp(pattern));
    const TwString folder = TwString::FromUtf8(pattern);
    TwBitmap window({20, 20}, true);
    window.Pixels().Row(6)[5] = {1, 2, 3, 9};
    for (const char* expected : {"Main_Knob.png", "Main_Knob0.png", "Main_Knob1.png"})
        EXPECT_EQ(SaveDocumentationImage(window, {5, 6, 8, 7}, "Main/_Knob", folder).ToUtf8(), expected);
    TwMemoryStream content;
    AppendFileToStream(CombinePaths(folder, "Main_Knob0.png"), content);
    AppendFileToStream(CombinePaths(folder, "missing"), content);
    content.Seek(0, TwStream::FromStart);
    TwBitmap part;
    part.LoadPNG(content);
    EXPECT_EQ(part.GetWidth(), 4);
    EXPECT_EQ(part.GetHeight(), 2);
    EXPECT_EQ(part.Source().Row(0)[0], (TwColor{1, 2, 3, 255}));
    EXPECT_EQ(SaveDocumentationImage({}, {0, 0, 3, 3}, "x", folder).ToUtf8(), "");
    std::filesystem::remove_all(pattern);
}

} // namespace
