#pragma once

#include "io/store.h"

/// One of the first `count` values of a type, stored by its name. An unknown name means the first one, a
/// missing name leaves the value as it is.
template<class T, class GetName>
void StoreName(const TwStoreContext& context, const TwString& key, T& value, int count, GetName getName) {
    if (context.saving) {
        context.item->SetAttribute(key, getName(value));
    } else if (const TwAttribute* stored = context.item->FindAttribute(key)) {
        int i = count - 1;
        while (i > 0 && CompareNoCase(stored->value, getName(static_cast<T>(i))) != 0) --i;
        value = static_cast<T>(i);
    }
}
