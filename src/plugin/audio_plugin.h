#pragma once

#include "core/relaxed.h"
#include "core/sync.h"
#include "plugin/automation.h"
#include "plugin/midi.h"
#include "plugin/ui_link.h"

#include <cstdint>
#include <memory>

class TwStoreContext;

/// What a host adapter does for the plug-in. Values reach the host through here, from any thread.
class TwAudioPluginAdapter {
public:
    virtual void SendAutomation(int index, double value) = 0;
    virtual void SendBypass(bool on) = 0;
    virtual void GenerateMIDIEvent(int offset, const uint8_t* message) = 0;
    virtual void ReportLatency() = 0;
    virtual bool ChangeEditorSize(int width, int height) = 0;

protected:
    ~TwAudioPluginAdapter() = default;
};

/// The plug-in as hosts see it: a flat list of parameters, buses of channels, one call a block, and a state.
///
/// Host adapters work with nothing but this class. The frame derives from it and supplies the processing.
/// Channel pointers come in arrays with `BusStride` entries for each bus.
///
/// Three re-entrant locks, always taken in this order: `lockA` keeps the audio thread out, which only tries it
/// and drops the block; `lockB` is for set-up and the editor; `lockC` guards what a block reads, and the audio
/// thread holds it for the whole block. Take `SetupLocks` to change the processing.
class TwAudioPlugin : public TwMIDIProcessor {
public:
    static constexpr int BusStride = 8;
    static constexpr int MaxEntries = 16; // two buses

    TwAudioPlugin();
    virtual ~TwAudioPlugin();
    TwAudioPlugin(const TwAudioPlugin&) = delete;
    TwAudioPlugin& operator=(const TwAudioPlugin&) = delete;

    // Parameters by host index. An index outside the list does nothing and gives neutral answers.
    int GetParameterCount() const { return visibleParameters_; }
    void SetParameter(int index, double value, bool silent = false);
    void SetParameterIfChanged(int index, double value, bool silent = false);
    double GetParameter(int index);
    TwString GetParameterName(int index);
    /// The text under which stored settings refer to the parameter.
    TwString GetParameterID(int index);
    TwString GetParameterValueName(int index);
    TwString GetParameterValueNameFrom01(int index, double value);
    double ParseParameterValueName(int index, const TwString& text);
    TwString GetParameterUnitsName(int index);
    int GetParameterType(int index);
    double GetParameterDefaultValue(int index);
    bool IsRandomizable(int index);
    int FindParameterIndex(const TwString& id);
    /// Always finds one. `id` may be rewritten; `canonical` receives the identifier that was meant.
    int FindParameterIndexTolerant(TwString& id, TwString* canonical = nullptr);
    /// Reports every value to the host.
    void SendAllParameters();
    virtual void SendAutomation(int index, double value);

    // The table behind it. It owns its adapters.
    TwAutomationAdapter* AddParameter(std::unique_ptr<TwAutomationAdapter> adapter);
    /// Numbers the adapters, after sorting them while `sortParameters` is set.
    void UpdateParameterIndices();
    void NeedUpdateEditor(TwAutomationAdapter* adapter);

    // Format.
    void SetSampleRate(double rate);
    void SetChannelCounts(int inputs, int outputs);
    void SetUpsamplingFactor(int factor);
    virtual int GetInputChannelCount() const;
    virtual int GetOutputChannelCount() const;
    virtual int GetProcessingInputChannelCount() const;
    virtual int GetProcessingOutputChannelCount() const;
    virtual int GetInputBusCount() const;
    int GetOutputBusCount() const;
    /// In samples of the host.
    int GetLatency();
    int GetTailSize();
    void UpdateLatency();
    virtual void InitProcessing();

    /// One block on the audio thread. The host's inputs are only read. `replacing` false adds to the outputs.
    void ProcessAudio(const float* const* inputs, float* const* outputs, int count, bool replacing);
    /// MIDI from either host interface: waits for the next block while the plug-in is being set up.
    void DeliverMIDI(int offset, const uint8_t* message);
    void DeliverNote(const TwMIDINote& note);

    /// Writes or reads the whole state.
    virtual void Store(const TwStoreContext& context);

    TwString name, vendor;
    TwList<TwString> inputNames, outputNames; // one a channel, all buses
    int channelsPerBus = 2;
    bool acceptsMIDI = false, producesMIDI = false;
    TwRelaxed<bool> bypass;
    /// The host renders to a file: nothing may be late, however long it takes.
    TwRelaxed<bool> offline;

    // Transport, filled in by the host adapter before each block, beside the fields of TwMIDIState.
    bool playing = false, positionJumped = false, playingChanged = false;

    TwAudioPluginAdapter* adapter = nullptr;
    TwUILink ui;
    bool sortParameters = true;

    TwLock lockA, lockB, lockC;
    /// Takes all three, in order.
    class SetupLocks {
    public:
        explicit SetupLocks(TwAudioPlugin& plugin)
            : a_(plugin.lockA), b_(plugin.lockB), c_(plugin.lockC) {}

    private:
        TwLockGuard a_, b_, c_;
    };

protected:
    int visibleParameters_ = 0;
};
