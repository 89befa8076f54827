#pragma once

#include "core/relaxed.h"
#include "io/store.h"

#include <optional>
#include <span>

/// One of several choices, stored by its name. When that is missing, `missingChoice` counts, or the choice
/// stays as it is; a name that nobody knows means `unknownChoice`.
void StoreChoice(const TwStoreContext& context, const TwString& key, int32_t& choice,
                 std::span<const char* const> names, std::optional<int32_t> missingChoice,
                 int32_t unknownChoice = 0);

// Values that others read and change meanwhile.
inline void StoreChoice(const TwStoreContext& context, const TwString& key, TwRelaxed<int32_t>& choice,
                        std::span<const char* const> names, int32_t missingChoice) {
    int32_t value = choice;
    StoreChoice(context, key, value, names, missingChoice);
    if (!context.saving) choice = value;
}
inline void StoreSwitch(const TwStoreContext& context, const TwString& key, TwRelaxed<bool>& on,
                        bool defaultValue) {
    bool value = on;
    context.StoreFlag(key, value, defaultValue);
    if (!context.saving) on = value;
}
inline void StoreNumber(const TwStoreContext& context, const TwString& key, TwRelaxed<int32_t>& number,
                        int32_t defaultValue, TwStoreContext::Rule rule = TwStoreContext::OmitDefault) {
    int32_t value = number;
    context.StoreInt(key, value, defaultValue, rule);
    if (!context.saving) number = value;
}
