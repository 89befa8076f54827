#include "editor/product/product_style.h"

#include "core/file.h"
#include "gui/pictures/built_in_style.h"
#include "io/save_file.h"
#include "module/module.h"
#include "platform/tests/test_folder.h"

#include <gtest/gtest.h>
#include <optional>

namespace {

class ChosenStyle : public testing::Test {
protected:
    ChosenStyle() {
        setenv("XDG_DATA_HOME", folder.path.c_str(), 1);
        module.emplace();
        path = CombinePaths(TwModule::Get()->GetOwnDataPath(), "Style.cfg");
    }
    ~ChosenStyle() override {
        module.reset();
        unsetenv("XDG_DATA_HOME");
    }

    // As if the program ended.
    void Restart() {
        module.reset();
        module.emplace();
    }
    static void Write(const TwString& path, const uint8_t* data, int size) {
        TwFile::CreatePath(TwFile::GetDirectory(path));
        TwMemoryStream content;
        content.Write(data, size);
        SaveFile(path, content);
    }
    static void InstallStyle(const char* name, int size = int(GetBuiltInStyle().size())) {
        const TwString folder = CombinePaths(TwFile::GetSystemPath(TwFile::UserDataPath), "TwTexturedStyles");
        Write(CombinePaths(folder, TwString::Literal(name)), GetBuiltInStyle().data(), size);
    }
    void Choose(const std::string& attributes) {
        const std::string text = "<StyleConfiguration " + attributes + "/>";
        Write(path, reinterpret_cast<const uint8_t*>(text.data()), int(text.size()));
        Restart();
    }
    static std::string Describe(const ProductStyle& style) {
        return style.style.GetStyleName().ToUtf8() + " " +
               std::to_string(int(100 * style.style.GetScale().x)) + " " +
               std::to_string(style.style.GetMainColor(1).red);
    }

    TestFolder folder;
    std::optional<TwModuleUser> module;
    TwString path;
};

TEST_F(ChosenStyle, ThereAlwaysIsOne) {
    EXPECT_EQ(Describe({}), "Silver 100 249") << "nothing is installed";
    Choose(R"(Style="Silver" ResizeX="1.5" ResizeY="1.5" maincolor1="10203040")");
    EXPECT_EQ(Describe({}), "Silver 150 16") << "what can be kept is kept";
    InstallStyle("Silver.twrf", 1000);
    EXPECT_EQ(Describe({}), "Silver 150 16") << "a damaged file";
    Choose("Resize");
    EXPECT_EQ(Describe({}), "Silver 100 249") << "damaged settings";
}

TEST_F(ChosenStyle, AnotherOneTakesThePlaceOfAMissingOne) {
    InstallStyle("b.twrf");
    InstallStyle("A.twrf");
    Choose(R"(Style="b")");
    EXPECT_EQ(Describe({}), "b 100 249");
    Choose(R"(Style="c")");
    EXPECT_EQ(Describe({}), "A 100 249") << "the first in the alphabet";
    InstallStyle("Default.twrf");
    EXPECT_EQ(Describe({}), "Default 100 249");
}

TEST_F(ChosenStyle, ReachesAllEditors) {
    ProductStyle first, second;
    EXPECT_FALSE(second.Update());
    TwXMLItem settings;
    settings.SetAttribute("ResizeX", "1.2");
    settings.SetAttribute("maincolor1", "FF000080");
    first.style.TwBaseStyle::LoadSettings(settings);
    first.style.LoadDefinition();
    first.Share();
    EXPECT_FALSE(first.Update());
    EXPECT_TRUE(second.Update());
    EXPECT_FALSE(second.Update());
    EXPECT_EQ(Describe(second), "Silver 120 255");
    Restart();
    EXPECT_EQ(Describe({}), "Silver 120 255");
}

} // namespace
