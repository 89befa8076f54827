#include "io/bundle/global_resources.h"

#include "core/exception.h"
#include "io/resources.h"

// Made at build time, with the pictures.
extern const unsigned char EmbeddedBundle[];
extern const int EmbeddedBundleSize;

void TwLoadGlobalResources(TwResourceSolution& resources) noexcept {
    try {
        TwMemoryStream bundle(EmbeddedBundle, EmbeddedBundleSize);
        resources.LoadFromMemory(bundle);
    } catch (...) {
        SwallowException("TwLoadGlobalResources");
    }
}
