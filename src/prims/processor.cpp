#include "prims/processor.h"

#include <algorithm>
#include <array>
#include <cpuid.h>
#include <cstring>
#include <x86intrin.h>

#ifndef OMBREL_REFERENCE_VENDOR
#define OMBREL_REFERENCE_VENDOR ""
#endif

namespace {

// The descriptors of second- and third-level caches that leaf 2 reports, largest first: the first one found
// is the answer.
struct CacheSize {
    int32_t bytes;
    std::string_view descriptors;
};
constexpr int32_t KiB = 1024, MiB = 1024 * KiB;
constexpr CacheSize cacheSizes[] = {
    {24 * MiB, "\xEC"},
    {18 * MiB, "\xEB"},
    {16 * MiB, "\x4D"},
    {12 * MiB, "\xEA\x4C"},
    {8 * MiB, "\xE4\xDE\x4B\x47"},
    {6 * MiB, "\x4E\x4A"},
    {4 * MiB, "\xE3\xDD\xD8\x49\x29\x46"},
    {3 * MiB, "\x48"},
    {2 * MiB, "\xE2\xDC\xD7\xD2\x25\x7D\x85\x45"},
    {1 * MiB, "\xD6\xD1\x23\x87\x7C\x78\x84\x44"},
    {512 * KiB, "\xD0\x22\x7B\x80\x86\x3E\x7F\x83\x43"},
    {384 * KiB, "\x3D"},
    {256 * KiB, "\x21\x7A\x82\x3C\x3F\x42"},
    {192 * KiB, "\x3A"},
    {128 * KiB, "\x79\x39\x3B\x41"},
};

// EAX, EBX, ECX and EDX.
std::array<uint32_t, 4> ask(PrimsCpuidCall cpuid, int leaf, int subleaf = 0) {
    std::array<uint32_t, 4> info;
    cpuid(info.data(), leaf, subleaf);
    return info;
}

int32_t sizeFromDescriptors(PrimsCpuidCall cpuid) {
    auto info = ask(cpuid, 2);
    if ((info[0] & 0xFF) != 1) return 0; // one run would not tell everything
    info[0] &= ~0xFFu;
    char reported[sizeof info] = {};
    for (int i = 0; i < 4; ++i)
        if (!(info[i] >> 31)) std::memcpy(reported + 4 * i, &info[i], 4);
    for (const CacheSize& cache : cacheSizes)
        if (cache.descriptors.find_first_of({reported, sizeof reported}) != std::string_view::npos)
            return cache.bytes;
    return 0;
}

int32_t sizeFromCacheLeaf(PrimsCpuidCall cpuid) {
    int32_t largest = 0;
    for (int i = 0; i < 32; ++i) {
        const auto info = ask(cpuid, 4, i);
        const uint32_t type = info[0] & 31;
        if (type == 0) break;
        if (type == 2) continue; // instructions
        const uint32_t ways = (info[1] >> 22) + 1, partitions = (info[1] >> 12 & 0x3FF) + 1;
        const uint32_t line = (info[1] & 0xFFF) + 1, sets = info[2] + 1;
        largest = std::max(largest, int32_t(ways * partitions * line * sets));
    }
    return largest;
}

} // namespace

void PrimsCpuid(uint32_t info[4], int leaf, int subleaf) {
    __cpuid_count(leaf, subleaf, info[0], info[1], info[2], info[3]);
}

uint64_t PrimsFeaturesOf(PrimsCpuidCall cpuid, bool savesYmm) {
    const auto [eax, ebx, ecx, edx] = ask(cpuid, 1);
    const struct {
        uint32_t word;
        int bit;
        PrimsFeature feature;
    } sources[] = {
        {edx, 23, PrimsMmx},  {edx, 25, PrimsSse},   {edx, 26, PrimsSse2},     {ecx, 0, PrimsSse3},
        {ecx, 9, PrimsSsse3}, {ecx, 22, PrimsMovbe}, {ecx, 19, PrimsSse41},    {ecx, 20, PrimsSse42},
        {ecx, 28, PrimsAvx},  {ecx, 25, PrimsAes},   {ecx, 1, PrimsPclmulqdq},
    };
    uint64_t features = 0;
    for (const auto& source : sources)
        if (source.word >> source.bit & 1) features |= source.feature;
    const bool stateReadable = ecx >> 27 & ecx >> 28 & 1;
    if (stateReadable && savesYmm) features |= PrimsAvxState;
    return features;
}

int PrimsLevelOf(uint64_t features) {
    if (features & PrimsAvx && features & PrimsAvxState) return 4;
    if (features & PrimsSse41) return 3;
    if (features & PrimsSsse3) return 2;
    if (features & PrimsSse3) return 1;
    return 0;
}

bool PrimsIsAvxUsable() {
    __builtin_cpu_init(); // may be called before the runtime's own constructors
    return __builtin_cpu_supports("avx");
}

uint32_t PrimsMaxCpuidLeaf(PrimsCpuidCall cpuid) { return ask(cpuid, 0)[0]; }
bool PrimsHasTsc(PrimsCpuidCall cpuid) { return ask(cpuid, 1)[3] >> 4 & 1; }

bool PrimsHasHyperThreading(PrimsCpuidCall cpuid) {
    const auto info = ask(cpuid, 1);
    return info[3] >> 28 & 1 && (info[1] >> 16 & 0xFF) > 1;
}

bool PrimsHasLongMode(PrimsCpuidCall cpuid) {
    constexpr uint32_t extended = 0x80000000;
    return ask(cpuid, int(extended))[0] > extended && ask(cpuid, int(extended + 1))[3] >> 29 & 1;
}

int PrimsCoresPerPackage(PrimsCpuidCall cpuid) {
    if (int32_t(PrimsMaxCpuidLeaf(cpuid)) < 4) return 1;
    return int(ask(cpuid, 4)[0] >> 26) + 1;
}

uint64_t PrimsReadTsc() { return __rdtsc(); }

void PrimsGetCpuInfo(PrimsCpuInfo* info, PrimsCpuidCall cpuid) {
    const auto [eax, ebx, ecx, edx] = ask(cpuid, 1);
    const auto leaf2 = ask(cpuid, 2);
    const auto field = [](uint32_t word, int shift, int bits) {
        return int32_t(word >> shift & ((1u << bits) - 1));
    };
    const uint64_t features = PrimsFeaturesOf(cpuid, false);
    const auto has = [features](PrimsFeature feature) { return int32_t((features & feature) != 0); };
    *info = {
        .family = field(eax, 8, 4),
        .stepping = field(eax, 0, 4),
        .model = field(eax, 4, 4),
        .type = field(eax, 12, 2),
        .featureBits = int32_t(edx),
        .cacheBitsLow = int32_t(leaf2[0]),
        .cacheBitsHigh = int32_t(leaf2[3]),
        .mmx = has(PrimsMmx),
        .unused = info->unused,
        .sse = has(PrimsSse),
        .sse2 = has(PrimsSse2),
        .hyperThreading = PrimsHasHyperThreading(cpuid),
        .sse3 = has(PrimsSse3),
        .longMode = PrimsHasLongMode(cpuid),
        .ssse3 = has(PrimsSsse3),
        .coresPerPackage = PrimsCoresPerPackage(cpuid),
        .sse41 = has(PrimsSse41),
        .sse42 = has(PrimsSse42),
        .extendedFamily = field(eax, 20, 8),
        .extendedModel = field(eax, 16, 4),
        .movbe = has(PrimsMovbe),
        .avx = has(PrimsAvx),
        .osxsave = field(ecx, 27, 1),
    };
}

PrimsStatus PrimsGetCpuFeatures(uint64_t* mask, uint32_t info[4]) {
    if (!mask) return PrimsNullPointer;
    static const uint64_t features = PrimsFeaturesOf(PrimsCpuid, PrimsIsAvxUsable());
    const bool query = std::memcmp(mask, "cpuquery", sizeof *mask) == 0;
    *mask = features;
    if (info) PrimsCpuid(info, query ? int(info[0]) : 1, query ? int(info[2]) : 0);
    return PrimsOk;
}

bool PrimsIsVendor(PrimsCpuidCall cpuid, std::string_view vendor) {
    const auto [eax, ebx, ecx, edx] = ask(cpuid, 0);
    const uint32_t reported[3] = {ebx, edx, ecx};
    return vendor == std::string_view(reinterpret_cast<const char*>(reported), sizeof reported);
}

bool PrimsIsReferenceVendor() { return PrimsIsVendor(PrimsCpuid, OMBREL_REFERENCE_VENDOR); }

PrimsStatus PrimsFindCacheSize(PrimsCpuidCall cpuid, std::string_view vendor, int32_t* size) {
    if (!size) return PrimsNullPointer;
    *size = 0;
    const auto highestLeaf = int32_t(PrimsMaxCpuidLeaf(cpuid));
    if (highestLeaf < 2 || !PrimsIsVendor(cpuid, vendor)) return PrimsNoProcessorInfo;
    *size = highestLeaf >= 4 ? sizeFromCacheLeaf(cpuid) : sizeFromDescriptors(cpuid);
    return *size ? PrimsOk : PrimsNoCacheSize;
}

PrimsStatus PrimsGetCacheSize(int32_t* size) {
    if (!size) return PrimsNullPointer;
    static int32_t found;
    static const PrimsStatus status = PrimsFindCacheSize(PrimsCpuid, OMBREL_REFERENCE_VENDOR, &found);
    *size = found;
    return status;
}
