#pragma once

#include "core/list.h"
#include "core/string.h"

#include <cstdint>
#include <utility>

/// A table from names to values, made for many look-ups: names match without regard to ASCII case. Of entries
/// with the same name the one added last is found.
template<class V, int Buckets = 32> class TwNameTable {
    static_assert((Buckets & (Buckets - 1)) == 0);

public:
    void Add(const TwString& name, V value) {
        TwList<Entry>& bucket = Find(name);
        int index = 0;
        while (index < bucket.Count() && CompareNoCase(bucket[index].name, name) < 0) ++index;
        bucket.Insert(index, {name, std::move(value)});
    }
    /// Null when nothing has that name.
    const V* Get(const TwString& name) const {
        for (const Entry& entry : const_cast<TwNameTable*>(this)->Find(name))
            if (CompareNoCase(entry.name, name) == 0) return &entry.value;
        return nullptr;
    }
    void Clear() {
        for (auto& bucket : buckets_) bucket.Clear();
    }

private:
    struct Entry {
        TwString name;
        V value;
    };
    TwList<Entry>& Find(const TwString& name) {
        return buckets_[static_cast<uint32_t>(name.HashNoCase()) & (Buckets - 1)];
    }

    TwList<Entry> buckets_[Buckets];
};
