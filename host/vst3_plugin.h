#pragma once

#include "shared_library.h"
#include "vst3_objects.h"

namespace host {

/// A plug-in behind the VST 3 interface; its component and its controller must be one object.
class Vst3Plugin final : public HostedPlugin {
public:
    explicit Vst3Plugin(std::unique_ptr<SharedLibrary> library);
    ~Vst3Plugin() override;

    Interface interface() const override { return Interface::vst3; }
    std::string name() override { return className; }
    std::string vendor() override { return vendorName; }
    std::vector<Parameter> parameters() override;
    double parameter(int index) override;
    std::string parameterText(int index) override;
    void setParameter(int index, double value) override;
    std::optional<double> valueOfText(int index, const std::string& text) override;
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
    void create();
    void stop();
    void sendController(int channel, int controller, double value, int offset);

    // In the order in which they depend on each other.
    std::unique_ptr<SharedLibrary> library;
    HostApplication application;
    ComponentHandler handler;
    ParameterChanges changes, changesOut;
    EventList events, eventsOut;
    Owned<Vst::IPluginFactory> factory;
    Owned<Vst::IComponent> component;
    Owned<Vst::IAudioProcessor> processor;
    Owned<Vst::IEditController> controller;
    Owned<Vst::IMidiMapping> midiMapping; // can be missing

    std::string className, vendorName;
    std::vector<Vst::ParamID> ids;    // by index
    std::deque<MidiMessage> midiData; // the events of the block point into it
    Buses layout;
    double sampleRate = 44100;
};

} // namespace host
