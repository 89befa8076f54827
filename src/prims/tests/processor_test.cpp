#include "prims/processor.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

constexpr uint32_t sse3 = 1, ssse3 = 1 << 9, sse41 = 1 << 19, movbe = 1 << 22, osxsave = 1 << 27,
                   avx = 1 << 28;
constexpr uint32_t sseBits = 1 << 25 | 1 << 26;

// The processor that the calls below ask.
struct FakeProcessor {
    uint32_t highestLeaf = 1;
    uint32_t featureEcx = 0;
    uint32_t descriptors[4] = {};
    uint32_t caches[4][4] = {};
    uint32_t signature = 0, threads = 1, featureEdx = sseBits;
    uint32_t highestExtendedLeaf = 0x80000000;
} fake;

void fakeCpuid(uint32_t info[4], int leaf, int subleaf) {
    std::memset(info, 0, 16);
    if (leaf == 0) {
        info[0] = fake.highestLeaf;
        std::memcpy(&info[1], "Some", 4);
        std::memcpy(&info[3], " ven", 4);
        std::memcpy(&info[2], "dor.", 4);
    } else if (leaf == 1) {
        info[0] = fake.signature;
        info[1] = fake.threads << 16;
        info[2] = fake.featureEcx;
        info[3] = fake.featureEdx;
    } else if (uint32_t(leaf) == 0x80000000) {
        info[0] = fake.highestExtendedLeaf;
    } else if (uint32_t(leaf) == 0x80000001) {
        info[3] = 1 << 29;
    } else if (leaf == 2) {
        std::memcpy(info, fake.descriptors, 16);
    } else if (leaf == 4 && subleaf < 4) {
        std::memcpy(info, fake.caches[subleaf], 16);
    }
}

TEST(Processor, LevelsFollowTheFeatures) {
    const struct {
        uint32_t ecx;
        bool savesYmm;
        int level;
    } processors[] = {
        {0, false, 0},
        {sse3 | movbe, false, 1},
        {sse3 | ssse3 | movbe, false, 2},
        {sse41, false, 3},
        {sse3 | ssse3 | sse41 | osxsave | avx, true, 4},
        {sse3 | ssse3 | sse41 | osxsave | avx, false, 3},
        {sse3 | ssse3 | sse41 | avx, true, 3}, // the system's register cannot even be read
        {osxsave | avx, true, 4},
    };
    for (const auto& processor : processors) {
        fake = {.featureEcx = processor.ecx};
        EXPECT_EQ(PrimsLevelOf(PrimsFeaturesOf(fakeCpuid, processor.savesYmm)), processor.level)
            << std::hex << processor.ecx;
    }
}

TEST(Processor, TheLevelIsChosenAtLoadAndByCode) {
    const int atLoad = PrimsCpuLevel;
    EXPECT_EQ(atLoad == 4, PrimsIsAvxUsable());
    EXPECT_EQ(PrimsSelectLevelByCode(-1), PrimsOk);
    EXPECT_EQ(PrimsCpuLevel, 0);
    EXPECT_EQ(PrimsSelectLevelByCode(67), PrimsOk);
    for (const int unknown : {-2, 1, 31, 39, 65, 71, 95, 97}) {
        EXPECT_EQ(PrimsSelectLevelByCode(unknown), PrimsUnknownProcessor) << unknown;
        EXPECT_EQ(PrimsCpuLevel, 2);
    }
    PrimsSelectCpuLevel();
    EXPECT_EQ(PrimsCpuLevel, atLoad);
}

TEST(Processor, AnswersQueries) {
    uint64_t mask = 0;
    uint32_t info[4] = {0, 0, 0, 0}, leaf[4];
    EXPECT_EQ(PrimsGetCpuFeatures(nullptr, info), PrimsNullPointer);
    EXPECT_EQ(PrimsGetCpuFeatures(&mask, info), PrimsOk);
    EXPECT_EQ(mask & (PrimsSse | PrimsSse2), PrimsSse | PrimsSse2);
    PrimsCpuid(leaf, 1, 0);
    EXPECT_EQ(info[0], leaf[0]);

    const uint64_t features = mask;
    std::memcpy(&mask, "cpuquery", 8);
    info[0] = info[2] = 0;
    EXPECT_EQ(PrimsGetCpuFeatures(&mask, info), PrimsOk);
    PrimsCpuid(leaf, 0, 0);
    EXPECT_EQ(std::memcmp(info, leaf, sizeof info), 0);
    EXPECT_EQ(mask, features);
}

TEST(Processor, IsDescribedInNumbers) {
    fake = {.highestLeaf = 3, .featureEcx = sse41 | avx, .signature = 0x0A9B1C5E, .featureEdx = 1 << 28};
    PrimsCpuInfo info;
    info.unused = 77;
    PrimsGetCpuInfo(&info, fakeCpuid);
    EXPECT_EQ(info.family, 0xC);
    EXPECT_EQ(info.stepping, 0xE);
    EXPECT_EQ(info.model, 5);
    EXPECT_EQ(info.type, 1);
    EXPECT_EQ(info.extendedFamily, 0xA9);
    EXPECT_EQ(info.extendedModel, 0xB);
    EXPECT_EQ(info.unused, 77);
    EXPECT_EQ(info.coresPerPackage, 1);
    EXPECT_TRUE(info.sse41 && info.avx);
    EXPECT_FALSE(info.hyperThreading || info.longMode || info.osxsave || info.sse2);
    EXPECT_FALSE(PrimsHasTsc(fakeCpuid));

    fake.highestLeaf = 4;
    fake.caches[0][0] = 7u << 26;
    fake.threads = 2;
    fake.highestExtendedLeaf = 0x80000001;
    EXPECT_EQ(PrimsCoresPerPackage(fakeCpuid), 8);
    EXPECT_TRUE(PrimsHasHyperThreading(fakeCpuid));
    EXPECT_TRUE(PrimsHasLongMode(fakeCpuid));

    EXPECT_TRUE(PrimsHasSse2() && PrimsHasLongMode() && PrimsHasTsc());
    const uint64_t time = PrimsReadTsc();
    EXPECT_GT(PrimsReadTsc(), time);
}

// Type, ways, line size and sets as leaf 4 packs them.
void setCache(int i, uint32_t type, uint32_t ways, uint32_t line, uint32_t sets) {
    const uint32_t words[4] = {type, (ways - 1) << 22 | (line - 1), sets - 1, 0};
    std::memcpy(fake.caches[i], words, sizeof words);
}

TEST(Processor, FindsTheLargestCache) {
    int32_t size = -1;
    fake = {.highestLeaf = 4};
    EXPECT_EQ(PrimsFindCacheSize(fakeCpuid, "Some vendor.", nullptr), PrimsNullPointer);
    EXPECT_EQ(PrimsFindCacheSize(fakeCpuid, "Some vendor.", &size), PrimsNoCacheSize);
    setCache(0, 1, 8, 64, 64);
    setCache(1, 2, 16, 64, 65536); // instructions
    setCache(2, 3, 16, 64, 8192);
    setCache(3, 3, 4, 64, 1024);
    EXPECT_EQ(PrimsFindCacheSize(fakeCpuid, "Some vendor.", &size), PrimsOk);
    EXPECT_EQ(size, 8 << 20);
    EXPECT_EQ(PrimsFindCacheSize(fakeCpuid, "Some others.", &size), PrimsNoProcessorInfo);
    EXPECT_EQ(size, 0);

    // 512 KiB; a word with its highest bit set holds none (0x4D would be 16 MiB)
    fake = {.highestLeaf = 2, .descriptors = {0x2C0D4301, 0x8000004D, 0, 0x41}};
    EXPECT_EQ(PrimsFindCacheSize(fakeCpuid, "Some vendor.", &size), PrimsOk);
    EXPECT_EQ(size, 512 << 10);
    fake.descriptors[0] = 0x2C0D4302;
    EXPECT_EQ(PrimsFindCacheSize(fakeCpuid, "Some vendor.", &size), PrimsNoCacheSize);
}

TEST(Processor, BlocksAreAligned) {
    EXPECT_EQ(PrimsAlignedMalloc(0), nullptr);
    EXPECT_EQ(PrimsAlignedMalloc(-5), nullptr);
    for (const ptrdiff_t size : {1, 33, 1000}) {
        void* const block = PrimsAlignedMalloc(size);
        ASSERT_NE(block, nullptr);
        EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
        std::memset(block, 1, size_t(size));
        PrimsAlignedFree(block);
    }
    PrimsAlignedFree(nullptr);
}

} // namespace
