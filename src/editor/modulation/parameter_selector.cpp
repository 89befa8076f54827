#include "editor/modulation/parameter_selector.h"

#include "core/string_list.h"
#include "plugin/parameter_table.h"

std::unique_ptr<TwWindow> SelectParameter(TwWindow& owner, TwParameterTable& parameters, int current,
                                          std::function<void(int parameter)> chosen) {
    auto window = std::make_unique<TwStringListBoxWithTreeWindow>(
        owner, "ParameterSelector", Translate("Select parameter"), Translate("Global"));
    TwStringListBoxWithTree& list = *window->list;
    std::vector<TwString> shown;
    for (int i = 0, count = parameters.GetTotalParameterCount(); i < count; ++i) {
        shown.push_back(parameters.GetParameterID(i));
        TwStringList path; // "Effects - Whitening" lies in the group "Effects"
        shown.back().SplitByString(" - ", path);
        list.AddString({path.begin(), path.end()}, i);
    }
    if (current >= 0 && current < std::ssize(shown) && !shown[current].IsEmpty())
        list.SetCurrentItem(current);
    list.FocusNext(); // for the arrow keys
    window->ShowModal(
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
