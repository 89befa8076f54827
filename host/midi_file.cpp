#include "midi_file.h"

#include <algorithm>

namespace host {
namespace {

/// Reads on in one piece of the file; throws at its end, so that a damaged length cannot lead astray.
class Reader {
public:
    Reader(const uint8_t* begin, size_t size) : at(begin), end(begin + size) {}

    bool atEnd() const { return at == end; }
    size_t left() const { return size_t(end - at); }
    uint8_t peek() const { return require(1), *at; }
    uint8_t byte() { return require(1), *at++; }

    uint32_t number(int bytes) {
        uint32_t value = 0;
        while (bytes--) value = value << 8 | byte();
        return value;
    }

    uint32_t variableNumber() {
        uint32_t value = 0;
        for (int i = 0; i < 4; ++i) {
            const uint8_t next = byte();
            value = value << 7 | (next & 0x7F);
            if (next < 0x80) return value;
        }
        throw Error("damaged");
    }

    Reader piece(size_t size) {
        require(size);
        at += size;
        return {at - size, size};
    }

private:
    void require(size_t count) const {
        if (left() < count) throw Error("damaged");
    }

    const uint8_t *at, *end;
};

struct TickEvent {
    uint64_t tick;
    uint32_t tempo; // microseconds a quarter note; 0 for a message
    MidiMessage message;
};

void readTrack(Reader track, std::vector<TickEvent>& events) {
    uint64_t tick = 0;
    uint8_t running = 0;
    while (!track.atEnd()) {
        tick += track.variableNumber();
        const uint8_t status = track.peek() >= 0x80 ? track.byte() : running;
        if (status < 0x80) throw Error("damaged");

        if (status == 0xFF) {
            const uint8_t kind = track.byte();
            Reader body = track.piece(track.variableNumber());
            if (kind == 0x2F) return;
            if (kind == 0x51 && body.left() == 3) events.push_back({tick, std::max(body.number(3), 1u), {}});
        } else if (status >= 0xF0) {
            track.piece(track.variableNumber());
        } else {
            running = status;
            const bool single = (status & 0xE0) == 0xC0; // program change and channel pressure
            const uint8_t first = track.byte() & 0x7F;
            const uint8_t second = single ? 0 : track.byte() & 0x7F;
            events.push_back({tick, 0, {status, first, second}});
        }
    }
}

MidiSong readSong(const Bytes& file, double tempo) {
    Reader all(file.data(), file.size());
    if (all.number(4) != 0x4D546864) throw Error("not a MIDI file"); // "MThd"
    Reader head = all.piece(all.number(4));
    head.number(4);
    const uint32_t division = head.number(2);

    std::vector<TickEvent> events;
    while (all.left() >= 8) {
        const bool isTrack = all.number(4) == 0x4D54726B; // "MTrk"
        Reader body = all.piece(all.number(4));
        if (isTrack) readTrack(body, events);
    }
    std::stable_sort(events.begin(), events.end(), [](auto& a, auto& b) { return a.tick < b.tick; });

    // Ticks are parts of a quarter note, or of a film frame; then the tempo does not matter.
    const bool film = division & 0x8000;
    const double parts = film ? -int8_t(division >> 8) * double(division & 0xFF) : double(division);
    if (parts <= 0) throw Error("damaged");

    MidiSong song;
    double seconds = 0, tickLength = film ? 1 / parts : 60 / tempo / parts;
    uint64_t tick = 0;
    for (const TickEvent& event : events) {
        seconds += double(event.tick - tick) * tickLength;
        tick = event.tick;
        if (event.tempo == 0) {
            song.events.push_back({seconds, event.message});
        } else {
            if (!film) tickLength = event.tempo * 1e-6 / parts;
            if (!song.tempo) song.tempo = 60e6 / event.tempo;
        }
    }
    return song;
}

} // namespace

MidiSong readMidiFile(const std::filesystem::path& path, double tempo) {
    const Bytes file = readFile(path);
    try {
        return readSong(file, tempo);
    } catch (const Error& error) {
        throw Error(path.string() + " cannot be read as a MIDI file (" + error.what() + ").");
    }
}

} // namespace host
