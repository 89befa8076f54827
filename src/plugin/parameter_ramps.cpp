#include "plugin/parameter_ramps.h"

#include <cmath>

int TwParameterRamps::Add(TwAutomationAdapter* adapter, int sub) {
    const int place = ramps_.Count();
    const double value = adapter->GetRampTarget(sub);
    ramps_.Append({adapter, sub, false, value, value, value, 0.0});
    watches_.Append({adapter->GetWatchedValue(sub), NAN});
    moving_.Append(0);
    return place;
}

void TwParameterRamps::Clear() {
    ramps_.Clear();
    watches_.Clear();
    moving_.Clear();
    movingCount_ = 0;
}

/// Brings the target up to date.
bool TwParameterRamps::HasChanged(int place) {
    Watch& watch = watches_[place];
    const double now = std::visit(
        [](auto source) -> double {
            if constexpr (std::is_same_v<decltype(source), std::monostate>)
                return NAN; // equals nothing
            else
                return *source;
        },
        watch.value);
    if (now == watch.last) return false;
    watch.last = now;
    Ramp& ramp = ramps_[place];
    ramp.target = ramp.adapter->GetRampTarget(ramp.sub);
    return true;
}

bool TwParameterRamps::Start(int count) {
    if (count < 2 || restart_.exchange(false, std::memory_order_relaxed)) {
        Skip();
        return false;
    }
    Finish(); // what a block that failed left behind
    for (int i = 0; i < ramps_.Count(); ++i) {
        if (!HasChanged(i)) continue;
        Ramp& ramp = ramps_[i];
        if (!(std::fabs(ramp.target - ramp.last) > 1e-5)) continue;
        ramp.moving = true;
        ramp.current = ramp.last;
        ramp.step = (ramp.target - ramp.last) / count;
        moving_[movingCount_++] = i;
    }
    Step(0);
    return movingCount_ > 0;
}

void TwParameterRamps::Step(int count) {
    for (int i = 0; i < movingCount_; ++i) {
        Ramp& ramp = ramps_[moving_[i]];
        if (!ramp.moving) continue; // settled meanwhile
        ramp.current += ramp.step * count;
        ramp.adapter->SetRampValue(ramp.sub, ramp.current);
    }
}

void TwParameterRamps::Finish() {
    while (movingCount_ > 0) {
        Ramp& ramp = ramps_[moving_[--movingCount_]];
        if (!ramp.moving) continue;
        ramp.moving = false;
        ramp.last = ramp.target;
        ramp.adapter->FinishRamp(ramp.sub, ramp.target);
    }
}

void TwParameterRamps::Skip() {
    Finish();
    for (int i = 0; i < ramps_.Count(); ++i)
        if (HasChanged(i)) ramps_[i].last = ramps_[i].target;
}

void TwParameterRamps::Settle(int place) {
    HasChanged(place);
    Ramp& ramp = ramps_[place];
    ramp.last = ramp.target;
    if (!ramp.moving) return;
    ramp.moving = false;
    ramp.adapter->FinishRamp(ramp.sub, ramp.target);
}
