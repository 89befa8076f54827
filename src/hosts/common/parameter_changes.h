#pragma once

#include "core/sync.h"

#include <algorithm>
#include <optional>
#include <utility>
#include <vector>

/// Values from the host that the plug-in does not have yet: the latest of each parameter, in the order in
/// which these came. Of a button also the highest, or one that is let go at once would do nothing. For any
/// thread, and nothing allocates.
class TwParameterChanges {
public:
    explicit TwParameterChanges(int parameterCount) : values_(parameterCount) {
        order_.reserve(parameterCount);
    }

    void Add(int index, double value, bool mayBeButton = false) {
        if (index < 0 || index >= std::ssize(values_)) return;
        const TwLockGuard guard(lock_);
        if (!values_[index] || values_[index]->latest != value) {
            if (values_[index]) std::erase(order_, index); // others may have moved it meanwhile
            order_.push_back(index);
        }
        const double highest = mayBeButton && values_[index] ? values_[index]->highest : value;
        values_[index] = {value, std::max(value, highest)};
    }
    /// Nothing when the plug-in has the latest value.
    std::optional<double> Find(int index) {
        if (index < 0 || index >= std::ssize(values_)) return {};
        const TwLockGuard guard(lock_);
        return values_[index] ? std::optional(values_[index]->latest) : std::nullopt;
    }
    bool IsEmpty() {
        const TwLockGuard guard(lock_);
        return order_.empty();
    }
    /// Calls `apply(index, value)` for each, without a lock of its own. Callers share one, or an older value
    /// might come last.
    template<class F> void Apply(const F& apply) {
        while (const auto change = Take()) {
            const auto& [index, value] = *change;
            if (value.highest > value.latest) apply(index, value.highest);
            apply(index, value.latest);
        }
    }

private:
    struct Value {
        double latest, highest;
    };

    std::optional<std::pair<int, Value>> Take() {
        const TwLockGuard guard(lock_);
        if (order_.empty()) return {};
        const int index = order_.front();
        order_.erase(order_.begin());
        return std::pair(index, *std::exchange(values_[index], {}));
    }

    TwLock lock_;
    std::vector<std::optional<Value>> values_; // by parameter
    std::vector<int> order_;
};
