#include "plugin/parameter_table.h"

#include "core/exception.h"
#include "core/random.h"

#include <algorithm>
#include <cmath>

template<class R, class F>
R TwParameterTable::Ask(const TwString& location, int index, R neutral, const F& question) {
    if (index < 0 || index >= entries_.Count()) return neutral;
    try {
        const Entry& entry = entries_[index];
        return question(*entry.adapter, entry.sub);
    } catch (...) {
        SwallowException(location);
        return neutral;
    }
}

template<class F> void TwParameterTable::Tell(const TwString& location, int index, const F& action) {
    Ask(location, index, 0, [&](TwAutomationAdapter& adapter, int sub) {
        action(adapter, sub);
        return 0;
    });
}

void TwParameterTable::SetParameter(int index, double value, bool silent) {
    if (std::isnan(value)) return;
    Tell("TwAudioPlugin::SetParameter", index, [&](TwAutomationAdapter& adapter, int sub) {
        adapter.SetParameter(sub, std::clamp(value, 0.0, 1.0), silent);
    });
}

void TwParameterTable::SetParameterIfChanged(int index, double value, bool silent) {
    if (std::isnan(value)) return;
    Tell("TwAudioPlugin::SetParameterIfChanged", index, [&](TwAutomationAdapter& adapter, int sub) {
        const double limited = std::clamp(value, 0.0, 1.0);
        if (std::fabs(std::clamp(adapter.GetParameter(sub), 0.0, 1.0) - limited) > 1e-7)
            adapter.SetParameter(sub, limited, silent);
    });
}

void TwParameterTable::DriveParameter(int index, double value) {
    SetParameter(index, value);
    if (index < 0 || index >= entries_.Count() || entries_[index].ramp < 0) return;
    ramps.Settle(entries_[index].ramp);
}

double TwParameterTable::GetParameter(int index) {
    // Documents may hold more than the range that hosts know.
    return Ask("TwAudioPlugin::GetParameter", index, 0.0, [](TwAutomationAdapter& adapter, int sub) {
        return std::clamp(adapter.GetParameter(sub), 0.0, 1.0);
    });
}

TwString TwParameterTable::GetParameterName(int index) {
    return Ask("TwAudioPlugin::GetParameterName", index, TwString(),
               [](TwAutomationAdapter& adapter, int sub) { return adapter.GetParameterName(sub); });
}

TwString TwParameterTable::GetParameterID(int index) {
    return Ask("TwAudioPlugin::GetParameterID", index, TwString(), [](TwAutomationAdapter& adapter, int sub) {
        return JoinWithDash(JoinWithDash(adapter.prefix, adapter.GetParameterFullName(sub)),
                            adapter.GetParameterName(sub));
    });
}

TwString TwParameterTable::GetParameterValueName(int index) {
    return Ask("TwAudioPlugin::GetParameterValueName", index, TwString(),
               [](TwAutomationAdapter& adapter, int sub) { return adapter.GetParameterValueName(sub); });
}

TwString TwParameterTable::GetParameterValueNameFrom01(int index, double value) {
    return Ask("TwAudioPlugin::GetParameterValueNameFrom01", index, TwString(),
               [&](TwAutomationAdapter& adapter, int sub) {
                   return adapter.GetParameterValueNameFrom01(sub, std::fmin(std::fmax(value, 0.0), 1.0));
               });
}

std::optional<double> TwParameterTable::ParseParameterValueName(int index, const TwString& text) {
    return Ask(
        "TwAudioPlugin::ParseParameterValueName", index, std::optional<double>(),
        [&](TwAutomationAdapter& adapter, int sub) { return adapter.ParseParameterValueName(sub, text); });
}

TwString TwParameterTable::GetParameterUnitsName(int index) {
    return Ask("TwAudioPlugin::GetParameterUnitsName", index, TwString(),
               [](TwAutomationAdapter& adapter, int sub) { return adapter.GetParameterUnitsName(sub); });
}

int TwParameterTable::GetParameterType(int index) {
    return Ask("TwAudioPlugin::GetParameterType", index, int{TwAutomationAdapter::Float},
               [](TwAutomationAdapter& adapter, int sub) { return adapter.GetParameterType(sub); });
}

double TwParameterTable::GetParameterDefaultValue(int index) {
    return Ask("TwAudioPlugin::GetParameterDefaultValue", index, 0.5,
               [](TwAutomationAdapter& adapter, int sub) { return adapter.GetParameterDefaultValue(sub); });
}

bool TwParameterTable::IsRandomizable(int index) {
    return Ask("TwAudioPlugin::QueryParameterFlag", index, false,
               [](TwAutomationAdapter& adapter, int) { return adapter.IsRandomizable(); });
}

int TwParameterTable::PickRandomParameter(const TwList<TwString>& excluded) {
    TwList<int> candidates;
    for (int i = 0; i < entries_.Count(); ++i) {
        if (!IsRandomizable(i)) continue;
        const std::string id = GetParameterID(i).ToUtf8();
        const auto occurs = [&](const TwString& text) {
            return !text.IsEmpty() && id.find(text.ToUtf8()) != std::string::npos;
        };
        if (std::none_of(excluded.begin(), excluded.end(), occurs)) candidates.Append(i);
    }
    if (candidates.IsEmpty()) return -1;
    return candidates[static_cast<int>((SharedRandom().Next() >> 16) % candidates.Count())];
}

void TwParameterTable::RandomizeParameters(double amount) {
    for (TwAutomationAdapter* adapter : adapters_) {
        if (!adapter->prefix.IsEmpty()) continue; // what moves parameters is no part of the sound
        try {
            adapter->Randomize(amount);
        } catch (...) {
            SwallowException("TwAudioPlugin::AutomationAdapter::Randomize");
        }
    }
}

TwAutomationAdapter* TwParameterTable::AddParameter(std::unique_ptr<TwAutomationAdapter> adapter) {
    adapter->owner = this;
    return adapters_.Append(std::move(adapter));
}

void TwParameterTable::UpdateParameterIndices() {
    if (sortParameters) {
        for (int i = 0; i < adapters_.Count(); ++i) adapters_[i]->firstIndex = i;
        // Those with the same tag keep their order.
        const auto compare = [](const TwAutomationAdapter* a, const TwAutomationAdapter* b) {
            if (a->tag != b->tag) return a->tag > b->tag ? 1 : -1;
            return a->firstIndex - b->firstIndex;
        };
        adapters_.QuickSort(0, adapters_.Count() - 1, compare);
    }
    entries_.Clear();
    ramps.Clear();
    for (TwAutomationAdapter* adapter : adapters_) {
        adapter->firstIndex = entries_.Count();
        for (int sub = 0; sub < adapter->count; ++sub)
            entries_.Append(
                {adapter, sub, adapter->IsParameterInterpolated(sub) ? ramps.Add(adapter, sub) : -1});
    }
}

void TwParameterTable::UpdateEditors() {
    for (TwAutomationAdapter* adapter : adapters_)
        if (adapter->editorOutdated.exchange(false)) adapter->changed.Fire({nullptr, adapter});
}
