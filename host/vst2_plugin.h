#pragma once

#include "hosted_plugin.h"
#include "hosts/vst2_api.h"
#include "shared_library.h"

namespace host {

/// A plug-in behind the VST 2.4 interface.
class Vst2Plugin final : public HostedPlugin {
public:
    explicit Vst2Plugin(std::unique_ptr<SharedLibrary> library);
    ~Vst2Plugin() override;

    static bool offeredBy(const SharedLibrary& library);

    Interface interface() const override { return Interface::vst2; }
    std::string name() override;
    std::string vendor() override;
    std::vector<Parameter> parameters() override;
    double parameter(int index) override;
    std::string parameterText(int index) override;
    void setParameter(int index, double value) override;
    std::optional<double> valueOfText(int, const std::string&) override { return {}; }
    void automate(int index, double value, int offset) override;
    void sendMidi(const MidiMessage& message, int offset) override;
    bool arrange(int channels) override;
    Buses buses() override;
    void prepare(double sampleRate, int largestBlock) override;
    void process(AudioBlock& block, const Transport* transport) override;
    int latency() override;
    Bytes saveState() override;
    bool loadState(const Bytes& state) override;
    void misuse() override;

private:
    static intptr_t hostCallback(Vst2::AEffect* effect, int32_t opcode, int32_t index, intptr_t value,
                                 void* ptr, float opt);
    intptr_t call(int32_t opcode, int32_t index = 0, intptr_t value = 0, void* ptr = nullptr, float opt = 0);
    std::string text(int32_t opcode, int32_t index = 0);
    std::vector<int> busWidths(int32_t pinRequest, int pins);
    void sendWaitingMidi();

    std::unique_ptr<SharedLibrary> library;
    Vst2::AEffect* effect = nullptr;
    std::vector<double> defaults; // the interface has no word for them: they are the values at the start
    double sampleRate = 44100;
    int largestBlock = 1024;
    Buses layout;

    // Of the block being processed
    std::vector<Vst2::VstMidiEvent> waitingMidi;
    Vst2::VstTimeInfo time{};
    bool timeKnown = false;
};

} // namespace host
