#pragma once

#include "core/exception.h"
#include "plugin/audio_plugin.h"

/// For as long as it lives, the plug-in compares how loud it is with how loud its input is:
/// `TwAudioPlugin::GetGainCorrection` tells the difference.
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

private:
    void Set(bool on) {
        plugin_.gainCompensation = on;
        plugin_.InitProcessing();
    }

    TwAudioPlugin& plugin_;
    const bool before_;
};
