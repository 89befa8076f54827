#include "core/exception.h"
#include "core/module_services.h"

#include <gtest/gtest.h>

namespace {

struct Module : TwModuleServices {
    void RegisterAllPlugins(const TwString& text) override { plugins = text; }
    TwString plugins;
};

TEST(ModuleServices, AreCalledByTheirExactName) {
    Module module;
    module.RegisterService("Add",
                           [](TwModuleServices&, void* value) { return ++*static_cast<int64_t*>(value); });
    int64_t value = 4;
    EXPECT_EQ(module.CallService("Add", &value), 5);
    EXPECT_EQ(module.CallService("add", &value), -1);

    const char* record[] = {nullptr, "all"};
    EXPECT_EQ(module.CallService("TwRegisterAllPlugins", record), 0);
    EXPECT_TRUE(module.plugins == TwString("all"));
}

TEST(ModuleServices, NeedALibraryThatHasThem) {
    Module module;
    TwDynamicLibrary library;
    EXPECT_THROW(CallLibraryService(library, "Add", nullptr), TwException);
    std::string error;
    ASSERT_TRUE(library.handle.open("libz.so.1", error)) << error;
    module.DLLLoaded(library);
    EXPECT_EQ(library.module, nullptr);
    EXPECT_THROW(CallLibraryService(library, "Add", nullptr), TwException);
    library.module = &module;
    EXPECT_EQ(CallLibraryService(library, "Add", nullptr), -1);
}

TEST(MemoryServices, ResizeWithTheFunctionsThatAllocated) {
    static int calls;
    calls = 0;
    TwMemoryServices& table = TwMemoryServices::Current();
    const TwMemoryServices own = table;
    EXPECT_EQ(table.reallocate(nullptr, 0), nullptr);
    EXPECT_THROW(table.free(nullptr), TwException);

    table.allocate = [](uint64_t size) -> void* {
        return ++calls, static_cast<char*>(std::malloc(size + 16)) + 16;
    };
    table.free = [](void* block) { ++calls, std::free(static_cast<char*>(block) - 16); };
    table.reallocate = [](void* block, uint64_t size) -> void* {
        return ++calls, static_cast<char*>(std::realloc(static_cast<char*>(block) - 16, size + 16)) + 16;
    };
    void* block = TwMemoryServices::Reallocate(nullptr, 10);
    block = TwMemoryServices::Reallocate(block, 1000);
    EXPECT_EQ(TwMemoryServices::Reallocate(block, 0), nullptr);
    table = own;
    EXPECT_EQ(calls, 3);
}

} // namespace
