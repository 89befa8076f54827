#include "plugin/channel_mode.h"

// clang-format off
const TwChannelMode TwChannelModes[TwChannelModeCount] = {
    {"Left + Right", "L+R", "Default setting for stereo (or mono) processing.", 2, 2, 0, false},
    {"Left", "L", "Processes the left channel only.", 1, 2, 0, false},
    {"Right", "R", "Processes the right channel only.", 1, 2, 1, false},
    {"Mid", "M", "Processes mono content.", 1, 2, 0, true},
    {"Side", "S", "Processes stereo content.", 1, 2, 1, true},
    {"Mid + Side", "M+S", "Processes mono & stereo contents separately.", 2, 2, 0, true},
    {"Left + Right (neg)", "L+R-", "Processes both channels, but inverts the right one.", 2, 2, 0, false},
    {"Surround", "7.1", "Surround processing of up to 8 channels.", 8, 8, 0, false},
};
// clang-format on
