#include "editor/modulation/parameter_selector.h"

#include "core/words.h"
#include "plugin/parameter_table.h"

namespace {

/// "Effects - Whitening" lies in the group "Effects".
std::vector<TwString> SplitIdentifier(const TwString& identifier) {
    const std::string text = identifier.ToUtf8(), separator = " - ";
    std::vector<TwString> parts;
    size_t start = 0;
    for (size_t end; (end = text.find(separator, start)) != text.npos; start = end + separator.size())
        parts.push_back(TwString::FromUtf8(text.substr(start, end - start)));
    parts.push_back(TwString::FromUtf8(text.substr(start)));
    return parts;
}

} // namespace

std::unique_ptr<TwWindow> SelectParameter(TwWindow& owner, TwParameterTable& parameters, int current,
                                          std::function<void(int parameter)> chosen) {
    auto window = std::make_unique<TwStringListBoxWithTreeWindow>(
        owner, "ParameterSelector", Translate("Select parameter"), Translate("Global"));
    TwStringListBoxWithTree& list = *window->list;
    std::vector<TwString> shown;
    for (int i = 0, count = parameters.GetTotalParameterCount(); i < count; ++i) {
        shown.push_back(parameters.GetParameterID(i));
        list.AddString(SplitIdentifier(shown.back()), i);
    }
    if (current >= 0 && current < std::ssize(shown)) list.SetCurrentItem(current);
    window->Show(
        [&list, &parameters, shown = std::move(shown), chosen = std::move(chosen)](TwModalValue result) {
            const std::optional<int64_t> item = list.GetCurrentItem();
            if (result != TwModalValue::Ok || !item) return;
            int parameter = int(*item);
            const TwString& id = shown[parameter];
            // Temporary ones may have another place by now, or be gone.
            if (parameters.GetParameterID(parameter) != id) parameter = parameters.FindParameterIndex(id);
            if (parameter >= 0) chosen(parameter);
        });
    return window;
}
