#include "plugin/channel_mode.h"

// clang-format off
const TwChannelMode TwChannelModes[TwChannelModeCount] = {
    {"Left + Right", "Left + Right", "L+R", "Default setting for stereo (or mono) processing.", 2, 2, false, false},
    {"Left", "Left", "L", "Processes the left channel only.", 1, 2, false, false},
    {"Right", "Right", "R", "Processes the right channel only.", 1, 2, false, false},
    {"Mono", "Mid", "M", "Processes mono content.", 1, 2, true, true},
    {"Stereo", "Side", "S", "Processes stereo content.", 1, 2, true, true},
    {"Mono + Stereo", "Mid + Side", "M+S", "Processes mono & stereo contents separately.", 2, 2, true, true},
    {"Left + Right (neg)", "Left + Right (neg)", "L+R-", "Processes both channels, but inverts the right one.", 2, 2, true, false},
    {"Surround", "Surround", "7.1", "Surround processing of up to 8 channels.", 8, 8, false, false},
};
// clang-format on

int ParseChannelMode(const TwString& id) {
    for (int i = 0; i < TwChannelModeCount; ++i)
        if (CompareNoCase(id, TwString::Literal(TwChannelModes[i].id)) == 0) return i;
    return TwChannelMode::LeftRight;
}

TwString ChannelModeName(int mode) {
    return mode >= 0 && mode < TwChannelModeCount ? TwString::Literal(TwChannelModes[mode].id) : TwString();
}
