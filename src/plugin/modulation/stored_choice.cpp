#include "plugin/modulation/stored_choice.h"

#include <algorithm>

void StoreChoice(const TwStoreContext& context, const TwString& key, int32_t& choice,
                 std::span<const char* const> names, std::optional<int32_t> missingChoice,
                 int32_t unknownChoice) {
    const auto nameOf = [&](int32_t index) {
        return index >= 0 && index < std::ssize(names) ? TwString::Literal(names[index]) : TwString();
    };
    if (context.saving) {
        context.item->SetAttribute(key, nameOf(choice));
        return;
    }
    const TwAttribute* stored = context.item->FindAttribute(key);
    if (!stored) {
        choice = missingChoice.value_or(choice);
        return;
    }
    const auto found = std::find_if(names.begin(), names.end(), [&](const char* name) {
        return CompareNoCase(TwString::Literal(name), stored->value) == 0;
    });
    choice = found == names.end() ? unknownChoice : static_cast<int32_t>(found - names.begin());
}
