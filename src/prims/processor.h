// What the processor says about itself: its features, and from them the level of the primitives, and its
// caches.
#pragma once

#include "prims/prims.h"

#include <string_view>

// Runs the CPUID instruction; `info` receives EAX, EBX, ECX and EDX. What reads the answers takes the
// function as an argument, so that tests can stand in for other processors.
void PrimsCpuid(uint32_t info[4], int leaf, int subleaf);
using PrimsCpuidCall = void (*)(uint32_t info[4], int leaf, int subleaf);

// One bit for each feature.
enum PrimsFeature : uint64_t {
    PrimsMmx = 1 << 0,
    PrimsSse = 1 << 1,
    PrimsSse2 = 1 << 2,
    PrimsSse3 = 1 << 3,
    PrimsSsse3 = 1 << 4,
    PrimsMovbe = 1 << 5,
    PrimsSse41 = 1 << 6,
    PrimsSse42 = 1 << 7,
    PrimsAvx = 1 << 8,
    PrimsAvxState = 1 << 9, // the operating system saves the registers of AVX
    PrimsAes = 1 << 10,
    PrimsPclmulqdq = 1 << 11,
};

// `savesYmm` is what the operating system's control register says; it counts only where CPUID allows reading
// it.
uint64_t PrimsFeaturesOf(PrimsCpuidCall cpuid, bool savesYmm);
int PrimsLevelOf(uint64_t features);

// Stores the features through `mask`. With `info` it also runs CPUID: leaf 1, or, if `mask` held the eight
// bytes "cpuquery" before, the leaf in info[0] with the subleaf in info[2].
PrimsStatus PrimsGetCpuFeatures(uint64_t* mask, uint32_t info[4]);
bool PrimsIsAvxUsable();

template<PrimsFeature feature> bool PrimsHasFeature() {
    uint64_t features = 0;
    PrimsGetCpuFeatures(&features, nullptr);
    return features & feature;
}
inline constexpr auto PrimsHasMmx = PrimsHasFeature<PrimsMmx>, PrimsHasSse = PrimsHasFeature<PrimsSse>,
                      PrimsHasSse2 = PrimsHasFeature<PrimsSse2>, PrimsHasSse3 = PrimsHasFeature<PrimsSse3>,
                      PrimsHasSsse3 = PrimsHasFeature<PrimsSsse3>,
                      PrimsHasSse41 = PrimsHasFeature<PrimsSse41>,
                      PrimsHasSse42 = PrimsHasFeature<PrimsSse42>,
                      PrimsHasMovbe = PrimsHasFeature<PrimsMovbe>;

uint32_t PrimsMaxCpuidLeaf(PrimsCpuidCall cpuid = PrimsCpuid);
bool PrimsHasTsc(PrimsCpuidCall cpuid = PrimsCpuid);
bool PrimsHasHyperThreading(PrimsCpuidCall cpuid = PrimsCpuid);
bool PrimsHasLongMode(PrimsCpuidCall cpuid = PrimsCpuid);
int PrimsCoresPerPackage(PrimsCpuidCall cpuid = PrimsCpuid);
uint64_t PrimsReadTsc(); // the time-stamp counter

// The processor in numbers. Words named after a feature are 0 or 1.
struct PrimsCpuInfo {
    int32_t family, stepping, model, type;
    int32_t featureBits, cacheBitsLow, cacheBitsHigh; // leaf 1 EDX, leaf 2 EAX and EDX
    int32_t mmx;
    int32_t unused; // stays as it was
    int32_t sse, sse2, hyperThreading, sse3, longMode, ssse3;
    int32_t coresPerPackage;
    int32_t sse41, sse42;
    int32_t extendedFamily, extendedModel;
    int32_t movbe, avx, osxsave;
};
void PrimsGetCpuInfo(PrimsCpuInfo* info, PrimsCpuidCall cpuid = PrimsCpuid);

// Whether CPUID reports this vendor, 12 characters. The reference vendor is a setting of the build; it is
// empty by default and then no processor matches.
bool PrimsIsVendor(PrimsCpuidCall cpuid, std::string_view vendor);
bool PrimsIsReferenceVendor();

// The size in bytes of the largest data cache, which only a processor of the given vendor tells.
PrimsStatus PrimsFindCacheSize(PrimsCpuidCall cpuid, std::string_view vendor, int32_t* size);
// The same for this processor and the reference vendor, found once.
PrimsStatus PrimsGetCacheSize(int32_t* size);
