#pragma once

#include <cstdint>

/// How the channels of a bus reach the effect.
struct TwChannelMode {
    enum Index : int32_t { LeftRight, Left, Right, Mid, Side, MidSide, LeftRightNegative, Surround };

    const char* name;      // as shown; documents have the names of `TwVocabularies::ChannelMode`
    const char* shortName; // on the button
    const char* description;
    int32_t inputs, outputs; // channels at most
    bool needsBothInputs;
    bool midSide;
};

inline constexpr int TwChannelModeCount = 8;
extern const TwChannelMode TwChannelModes[TwChannelModeCount];
