#include "core/memory_services.h"

#include "core/exception.h"

#include <algorithm>
#include <cstdlib>

TwMemoryServices& TwMemoryServices::Current() {
    static constinit TwMemoryServices table;
    return table;
}

void* TwMemoryServices::Allocate(uint64_t size) {
    void* block = std::malloc(std::max<uint64_t>(size, 1));
    if (!block) throw TwException(Translate("Out of memory."));
    return block;
}

void TwMemoryServices::Free(void* block) {
    if (!block) throw TwException("NULL cannot be released.");
    std::free(block);
}

void* TwMemoryServices::Reallocate(void* block, uint64_t size) {
    const TwMemoryServices& table = Current();
    if (size == 0) {
        if (block) table.free(block);
        return nullptr;
    }
    if (!block) return table.allocate(size);
    // The block came from the table's functions, so it is theirs to resize.
    if (table.reallocate != Reallocate) return table.reallocate(block, size);
    void* resized = std::realloc(block, size);
    if (!resized) throw TwException(Translate("Out of memory."));
    return resized;
}
