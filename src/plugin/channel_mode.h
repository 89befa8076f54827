#pragma once

#include <cstdint>

/// How the channels of a bus reach the effect.
struct TwChannelMode {
    enum Index : int32_t { LeftRight, Left, Right, Mid, Side, MidSide, LeftRightNegative, Surround };

    const char* name;      // as shown
    const char* shortName; // on the button
    const char* description;
    int32_t inputs, outputs; // channels at most
    int32_t first;           // of two channels, the first one that the effect gets
    bool midSide;
};

inline constexpr int TwChannelModeCount = TwChannelMode::Surround + 1;
/// As documents have them.
inline constexpr const char* TwStoredChannelModes[TwChannelModeCount] = {
    "Left + Right", "Left", "Right", "Mono", "Stereo", "Mono + Stereo", "Left + Right (neg)", "Surround"};
extern const TwChannelMode TwChannelModes[TwChannelModeCount];
