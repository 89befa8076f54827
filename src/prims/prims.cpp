#include "prims/prims.h"

#include "prims/processor.h"

#include <cstdlib>

constinit int32_t PrimsCpuLevel = 0;

// Before every other constructor, so that none of them meets a change of level.
[[gnu::constructor(101)]] static void selectLevelAtLoad() { PrimsSelectCpuLevel(); }

PrimsStatus PrimsSelectCpuLevel() {
    uint64_t features = 0;
    PrimsGetCpuFeatures(&features, nullptr);
    PrimsCpuLevel = PrimsLevelOf(features);
    return PrimsIsReferenceVendor() ? PrimsOk : PrimsOtherVendor;
}

PrimsStatus PrimsSelectLevelByCode(int code) {
    switch (code) {
    case -1:
    case 0:
    case 96: PrimsCpuLevel = 0; return PrimsOk;
    case 32:
    case 66: PrimsCpuLevel = 1; return PrimsOk;
    case 33:
    case 34:
    case 36:
    case 67: PrimsCpuLevel = 2; return PrimsOk;
    case 35:
    case 37:
    case 38:
    case 68:
    case 69: PrimsCpuLevel = 3; return PrimsOk;
    case 70: PrimsCpuLevel = 4; return PrimsOk;
    default: return PrimsUnknownProcessor;
    }
}

void* PrimsAlignedMalloc(ptrdiff_t size) {
    constexpr size_t boundary = 32;
    if (size < 1) return nullptr;
    return std::aligned_alloc(boundary, (size_t(size) + boundary - 1) / boundary * boundary);
}

void PrimsAlignedFree(void* block) { std::free(block); }
