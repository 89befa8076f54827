#pragma once

#include "files.h"

#include <array>
#include <optional>

namespace host {

/// A channel message of MIDI: status and two data bytes, the second 0 where the message has only one.
using MidiMessage = std::array<uint8_t, 3>;

struct TimedMidi {
    double seconds;
    MidiMessage message;
};

struct MidiSong {
    std::vector<TimedMidi> events; // in the order of time
    std::optional<double> tempo;   // in beats a minute, the first that the file gives
};

/// Reads the channel messages of all tracks at the times that the file's tempo changes give them.
/// Until the first of them, it is `tempo`.
MidiSong readMidiFile(const std::filesystem::path& path, double tempo = 120);

} // namespace host
