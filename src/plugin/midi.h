#pragma once

#include "core/list.h"

#include <cstdint>

struct TwMIDINote {
    int32_t offset = 0;    // samples from the start of the block
    double position = 0.0; // quarter notes
    uint8_t channel = 0, key = 0;
    double velocity = 0.0; // 0 to 1
    bool on = false;
    uint32_t keyCount = 0;     // how often the key is down
    uint32_t channelCount = 0; // keys down in the channel
    bool pedal = false;
};

/// Something that listens to MIDI: it gets what its parent gets, for the channels it listens to, and hands it on
/// to its own children. All of it happens on the audio thread, within a block.
class TwMIDIProcessorBase {
public:
    virtual void ProcessNote(const TwMIDINote& note);
    virtual void ProcessAllNotesOff(int offset, double position);
    virtual void ProcessMonoModeOn(int offset, double position, int channel);
    /// Key 255 is the pressure of the whole channel.
    virtual void ProcessAftertouch(int offset, double position, int channel, int key, double pressure);
    virtual void ProcessProgramChange(int offset, double position, int channel, int program);
    virtual void ProcessVolume(int offset, double position, int channel, double value);
    virtual void ProcessPanorama(int offset, double position, int channel, double value);
    virtual void ProcessPitchBend(int offset, double position, int channel, double value);
    /// True when somebody used it.
    virtual bool ProcessMIDIController(int offset, double position, int channel, int controller, double value);

    double volume = 0.5, panorama = 0.0, pitchBend = 0.0;
    TwList<TwMIDIProcessorBase*> children; // not owned
    uint32_t channelMask = ~0u;
    const bool* enabled = nullptr; // null: always

protected:
    ~TwMIDIProcessorBase() = default;
    template<class F> void ForEachChild(int channel, const F& call);
};

/// What the host tells about time, and which keys are down.
struct TwMIDIState {
    double tempo = 120.0;
    double songPosition = 0.0, barStart = 0.0; // quarter notes
    int32_t numerator = 4, denominator = 4;
    double sampleRate = 44100.0;
    double cycleStart = -1.0, cycleEnd = -1.0; // -1: no loop

    bool pedalDown = false;
    uint32_t held[17][128] = {}; // released while the pedal was down
    uint32_t on[17][128] = {};
    uint32_t channelCount[17] = {};
};

/// Turns raw messages into operations and keeps track of the keys.
class TwMIDIProcessor : public TwMIDIProcessorBase, public TwMIDIState {
public:
    void ProcessAllNotesOff(int offset, double position) override;
    void ProcessMonoModeOn(int offset, double position, int channel) override;
    bool ProcessMIDIController(int offset, double position, int channel, int controller, double value) override;

    /// Three bytes. True when the message was used.
    virtual bool ProcessMIDIEvent(int offset, const uint8_t* message);
    /// Counts the key and passes the note on. Note-offs that nobody waits for are dropped.
    void ProcessNotePerform(TwMIDINote note);

    virtual void GenerateNote(int offset, int channel, int key, double velocity, bool on);
    virtual void GenerateMIDIEvent(int offset, const uint8_t* message);

protected:
    ~TwMIDIProcessor() = default;
};

/// Restarts its owner on the notes that pass its conditions.
class TwMIDIResetProcessor : public TwMIDIProcessorBase {
public:
    void ProcessNote(const TwMIDINote& note) override;

    struct Settings {
        bool enabled = false;
        bool noteOn = true, onlyFirst = false;
        bool noteOff = false, onlyLast = false;
        double minVelocity = 0.0, maxVelocity = 1.0;
        int32_t lowestKey = 0, highestKey = 127;
        int32_t channel = 0; // 0: any
        double phase = 0.0;
    } settings;

protected:
    virtual void Restart() = 0;
};
