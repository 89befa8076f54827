#pragma once

#include "core/relaxed.h"
#include "values/enum.h"

// Settings that other threads read and change meanwhile, stored as `StoreEnum` and `TwStoreContext` do.

inline void StoreEnum(const TwStoreContext& context, const TwString& name, TwRelaxed<int32_t>& choice,
                      const TwVocabulary& vocabulary, int32_t defaultChoice) {
    int32_t value = choice;
    StoreEnum(context, name, value, vocabulary, defaultChoice);
    if (!context.saving) choice = value;
}
inline void StoreFlag(const TwStoreContext& context, const TwString& key, TwRelaxed<bool>& on,
                      bool defaultValue, TwStoreContext::Rule rule = TwStoreContext::OmitDefault) {
    bool value = on;
    context.StoreFlag(key, value, defaultValue, rule);
    if (!context.saving) on = value;
}
inline void StoreInt(const TwStoreContext& context, const TwString& key, TwRelaxed<int32_t>& number,
                     int32_t defaultValue, TwStoreContext::Rule rule = TwStoreContext::OmitDefault) {
    int32_t value = number;
    context.StoreInt(key, value, defaultValue, rule);
    if (!context.saving) number = value;
}
