#pragma once

#include "core/string.h"

#include <cstdint>

/// How the channels of a bus reach the effect.
struct TwChannelMode {
    enum Index : int32_t { LeftRight, Left, Right, Mid, Side, MidSide, LeftRightNegative, Surround };

    const char* id;        // as stored
    const char* name;      // as shown
    const char* shortName; // on the button
    const char* description;
    int32_t inputs, outputs; // channels at most
    bool needsBothInputs;
    bool midSide;
};

inline constexpr int TwChannelModeCount = 8;
extern const TwChannelMode TwChannelModes[TwChannelModeCount];

/// "Left + Right" for an unknown identifier.
int ParseChannelMode(const TwString& id);
/// Empty for an index outside the table.
TwString ChannelModeName(int mode);
