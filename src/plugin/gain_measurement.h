#pragma once

#include "core/exception.h"
#include "plugin/audio_plugin.h"

#include <functional>

/// For as long as it lives, the plug-in compares how loud it is with how loud its input is.
class TwGainMeasurement {
public:
    explicit TwGainMeasurement(TwAudioPlugin& plugin) : plugin_(plugin), before_(plugin.gainCompensation) {
        Set(true);
    }
    ~TwGainMeasurement() {
        try {
            Set(before_);
        } catch (...) {
            SwallowException("TwGainMeasurement");
        }
    }
    TwGainMeasurement(const TwGainMeasurement&) = delete;
    TwGainMeasurement& operator=(const TwGainMeasurement&) = delete;

    /// Listens for a few seconds and sets the output gain so that both are equally loud. `wait` lets a tenth
    /// of a second pass; what it throws changes nothing.
    void CorrectGain(const std::function<void()>& wait) {
        constexpr int Waits = 40;
        for (int i = 0; i < Waits; ++i) wait();
        plugin_.ApplyGainCorrection(plugin_.GetGainCorrection());
    }

private:
    void Set(bool on) {
        plugin_.gainCompensation = on;
        plugin_.InitProcessing();
    }

    TwAudioPlugin& plugin_;
    const bool before_;
};
