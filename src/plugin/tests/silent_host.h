#pragma once

#include "plugin/audio_plugin.h"

/// A host that listens to nothing. Tests override what they want to hear.
struct SilentHost : TwAudioPluginAdapter {
    void SendAutomation(int, double) override {}
    void SendBypass(bool) override {}
    void GenerateMIDIEvent(int, const uint8_t*) override {}
    void ReportLatency() override {}
    bool ChangeEditorSize(int, int) override { return false; }
};
