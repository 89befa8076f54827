#include "vst3_plugin.h"
#include "text.h"
#include "vst3_objects.h"

#include <bit>
#include <cmath>
#include <cstring>

using namespace Vst;

namespace host {
namespace {

template<size_t size> std::string fixedText(const char (&text)[size]) { return {text, strnlen(text, size)}; }

SpeakerArrangement arrangementOf(int channels) {
    switch (channels) {
    case 0: return SpeakerArr::kEmpty;
    case 1: return SpeakerArr::kMono;
    case 2: return SpeakerArr::kStereo;
    case 5: return SpeakerArr::k50;
    case 6: return SpeakerArr::k51;
    case 8: return SpeakerArr::k71Music;
    default: return (SpeakerArrangement(1) << channels) - 1;
    }
}

std::vector<AudioBusBuffers> busBuffers(std::vector<AudioBlock::Bus>& buses, const std::vector<int>& widths) {
    std::vector<AudioBusBuffers> buffers(buses.size());
    for (size_t i = 0; i < buses.size(); ++i) {
        AudioBlock::Bus& bus = buses[i];
        const int width = i < widths.size() ? widths[i] : 0;
        buffers[i].numChannels = bus.empty() ? width : int32_t(bus.size());
        buffers[i].channelBuffers32 = bus.empty() ? nullptr : bus.data();
    }
    return buffers;
}

ProcessContext contextOf(const Transport& transport, double sampleRate) {
    const double bar = 4.0 * transport.numerator / transport.denominator;
    ProcessContext context{};
    context.state = ProcessContext::kProjectTimeMusicValid | ProcessContext::kTempoValid |
                    ProcessContext::kBarPositionValid | ProcessContext::kTimeSigValid |
                    (transport.playing ? ProcessContext::kPlaying : 0u);
    context.sampleRate = sampleRate;
    context.projectTimeSamples = transport.sample;
    context.projectTimeMusic = transport.position;
    context.barPositionMusic = std::floor(transport.position / bar) * bar;
    context.tempo = transport.tempo;
    context.timeSigNumerator = transport.numerator;
    context.timeSigDenominator = transport.denominator;
    return context;
}

/// The plug-in's file while it is in use: entered before anything else, left after everything.
class Module {
public:
    explicit Module(std::unique_ptr<SharedLibrary> file) : library(std::move(file)) {
        const auto getFactory = library->find<GetFactoryProc>("GetPluginFactory");
        const auto enter = library->find<ModuleEntryProc>("ModuleEntry");
        leave = library->find<ModuleExitProc>("ModuleExit");
        if (!getFactory || !enter || !leave)
            throw Error("The file has no VST 3 interface (it must export GetPluginFactory, ModuleEntry and "
                        "ModuleExit).");
        if (!enter(library->handle())) throw Error("The VST 3 module refused to start.");
        factory.reset(getFactory());
    }
    ~Module() {
        factory.reset();
        leave();
    }
    Module(const Module&) = delete;
    Module& operator=(const Module&) = delete;

    IPluginFactory* operator->() const { return factory.get(); }
    explicit operator bool() const { return factory != nullptr; }

private:
    const std::unique_ptr<SharedLibrary> library;
    ModuleExitProc leave;
    Owned<IPluginFactory> factory;
};

class Vst3Plugin final : public HostedPlugin {
public:
    explicit Vst3Plugin(std::unique_ptr<SharedLibrary> library) : factory(std::move(library)) {
        create();

        if (component->initialize(&application) != kResultOk)
            throw Error("The plug-in could not be initialized.");
        controller->initialize(&application); // hosts do both, whether or not it is one object
        controller->setComponentHandler(&handler);

        ParameterInfo parameter{};
        for (int i = 0; i < controller->getParameterCount(); ++i)
            if (controller->getParameterInfo(i, &parameter) == kResultOk) ids.push_back(parameter.id);
        for (const BusDirection direction : {kInput, kOutput})
            for (int bus = 0; bus < component->getBusCount(kAudio, direction); ++bus)
                component->activateBus(kAudio, direction, bus, true);
        for (int bus = 0; bus < component->getBusCount(kEvent, kInput); ++bus)
            component->activateBus(kEvent, kInput, bus, true);
        layout = buses();
        prepare(sampleRate, 1024);
    }
    ~Vst3Plugin() override {
        stop();
        controller->setComponentHandler(nullptr);
        component->terminate();
    }

    Interface interface() const override { return Interface::vst3; }
    std::string name() override { return className; }
    std::string vendor() override { return vendorName; }

    std::vector<Parameter> parameters() override {
        std::vector<Parameter> list;
        for (int i = 0; i < int(ids.size()); ++i) {
            ParameterInfo info{};
            controller->getParameterInfo(i, &info);
            list.push_back({toUtf8(info.title, 128), toUtf8(info.units, 128), parameterText(i), parameter(i),
                            info.defaultNormalizedValue, (info.flags & ParameterInfo::kCanAutomate) != 0});
        }
        return list;
    }

    double parameter(int index) override { return controller->getParamNormalized(ids.at(index)); }

    std::string parameterText(int index) override {
        String128 text{};
        controller->getParamStringByValue(ids.at(index), parameter(index), text);
        return toUtf8(text, 128);
    }

    void setParameter(int index, double value) override {
        // What a host does while nothing plays: the change arrives with a block that has no samples.
        ParameterChanges now;
        now.add(ids.at(index), value, 0);
        ProcessData data{};
        data.processMode = kOffline;
        data.inputParameterChanges = &now;
        processor->process(&data);
        controller->setParamNormalized(ids[index], value);
    }

    std::optional<double> valueOfText(int index, const std::string& text) override {
        std::u16string copy = toUtf16(text);
        double value = 0;
        if (controller->getParamValueByString(ids.at(index), copy.data(), &value) != kResultOk) return {};
        return value;
    }

    void automate(int index, double value, int offset) override { changes.add(ids.at(index), value, offset); }

    void sendMidi(const MidiMessage& message, int offset) override {
        const int channel = message[0] & 15, first = message[1], second = message[2];
        Event event{};
        event.sampleOffset = offset;
        event.flags = Event::kIsLive;
        switch (message[0] >> 4) {
        case 0x9:
            if (second > 0) {
                event.type = Event::kNoteOnEvent;
                event.noteOn = {int16_t(channel), int16_t(first), 0, second / 127.f, 0, -1};
                break;
            }
            [[fallthrough]];
        case 0x8:
            event.type = Event::kNoteOffEvent;
            event.noteOff = {int16_t(channel), int16_t(first), second / 127.f, -1, 0};
            break;
        case 0xA:
            event.type = Event::kPolyPressureEvent;
            event.polyPressure = {int16_t(channel), int16_t(first), second / 127.f, -1};
            break;
        case 0xB: return sendController(channel, first, second / 127.0, offset);
        case 0xD: return sendController(channel, kAfterTouch, first / 127.0, offset);
        case 0xE: return sendController(channel, kPitchBend, (first | second << 7) / 16383.0, offset);
        default:
            // The interface has no program change; plug-ins that decode raw MIDI take it as data.
            midiData.push_back(message);
            event.type = Event::kDataEvent;
            event.data = {2, DataEvent::kMidiSysEx, midiData.back().data()};
        }
        events.addEvent(&event);
    }

    bool arrange(int channels) override {
        stop();
        std::vector<SpeakerArrangement> inputs(component->getBusCount(kAudio, kInput),
                                               arrangementOf(channels));
        std::vector<SpeakerArrangement> outputs(component->getBusCount(kAudio, kOutput),
                                                arrangementOf(channels));
        const bool accepted =
            processor->setBusArrangements(inputs.data(), int32_t(inputs.size()), outputs.data(),
                                          int32_t(outputs.size())) == kResultOk;
        layout = buses();
        component->setActive(true);
        processor->setProcessing(true);
        return accepted;
    }

    Buses buses() override {
        const auto widths = [this](BusDirection direction) {
            std::vector<int> list;
            for (int bus = 0; bus < component->getBusCount(kAudio, direction); ++bus) {
                SpeakerArrangement speakers = 0;
                processor->getBusArrangement(direction, bus, &speakers);
                list.push_back(std::popcount(speakers));
            }
            return list;
        };
        return {widths(kInput), widths(kOutput)};
    }

    void prepare(double rate, int largestBlock) override {
        stop();
        sampleRate = rate;
        ProcessSetup setup{kOffline, kSample32, largestBlock, rate};
        processor->setupProcessing(&setup);
        component->setActive(true);
        processor->setProcessing(true);
    }

    void process(AudioBlock& block, const Transport* transport) override {
        std::vector<AudioBusBuffers> inputs = busBuffers(block.inputs, layout.inputs);
        std::vector<AudioBusBuffers> outputs = busBuffers(block.outputs, layout.outputs);
        ProcessContext context = contextOf(transport ? *transport : Transport{}, sampleRate);

        ProcessData data{};
        data.processMode = quirks.live ? kRealtime : kOffline;
        data.numSamples = block.frames;
        data.numInputs = int32_t(inputs.size());
        data.numOutputs = int32_t(outputs.size());
        data.inputs = inputs.empty() ? nullptr : inputs.data();
        data.outputs = outputs.empty() ? nullptr : outputs.data();
        // Hosts differ in whether they pass empty lists or none.
        data.inputParameterChanges = changes.getParameterCount() ? &changes : nullptr;
        data.inputEvents = events.getEventCount() ? &events : nullptr;
        data.outputParameterChanges = &changesOut;
        data.outputEvents = &eventsOut;
        data.processContext = transport ? &context : nullptr;
        processor->process(&data);

        changes.clear();
        events.clear();
        changesOut.clear();
        eventsOut.clear();
        midiData.clear();
    }

    int latency() override { return int(processor->getLatencySamples()); }

    Bytes saveState() override {
        MemoryStream stream(quirks);
        if (component->getState(&stream) != kResultOk) throw Error("The plug-in could not save its state.");
        return std::move(stream.bytes);
    }

    bool loadState(const Bytes& state) override {
        MemoryStream stream(quirks, state);
        const bool accepted = component->setState(&stream) == kResultOk;
        stream.seek(0, IBStream::kSeekSet, nullptr);
        controller->setComponentState(&stream);
        return accepted;
    }

    bool savePicture(const std::string& window, const std::filesystem::path& file) override {
        IPlugView* const view = controller->createView("editor");
        if (!view) return false;
        std::string text = window + "=" + file.string();
        const bool saved = view->attached(text.data(), kPlatformTypePicture) == kResultOk;
        view->release();
        return saved;
    }

    bool openEditor(uint32_t window, std::function<void(Size)> resize) override {
        view.reset(controller->createView("editor"));
        ViewRect rect{};
        if (!view || view->getSize(&rect) != kResultOk) return false;
        frame.resize = std::move(resize);
        frame.resize({rect.right - rect.left, rect.bottom - rect.top});
        view->setFrame(&frame);
        return view->attached(reinterpret_cast<void*>(uintptr_t{window}), kPlatformTypeX11) == kResultOk;
    }
    std::optional<Size> leastEditorSize() override {
        if (view->canResize() != kResultTrue) return {};
        ViewRect rect{0, 0, 1, 1};
        view->checkSizeConstraint(&rect);
        return Size{rect.right - rect.left, rect.bottom - rect.top};
    }
    void fitEditor(Size size) override {
        ViewRect rect{0, 0, size.width, size.height};
        view->checkSizeConstraint(&rect);
        view->onSize(&rect);
    }
    void idleEditor() override { frame.idle(); }
    void closeEditor() override {
        view->removed();
        view->setFrame(nullptr);
        view.reset();
    }

    void misuse() override {
        component->queryInterface(IComponent::iid, nullptr);
        component->getControllerClassId(nullptr);
        component->getRoutingInfo(nullptr, nullptr);
        component->getState(nullptr);
        component->setState(nullptr);
        controller->getState(nullptr);
        controller->setState(nullptr);
        controller->setComponentState(nullptr);
        controller->createView(nullptr);
        processor->setupProcessing(nullptr);
        processor->process(nullptr);
        processor->getBusArrangement(kInput, 0, nullptr);
        processor->setBusArrangements(nullptr, 0, nullptr, 0);

        String128 text{};
        double value = 0;
        BusInfo bus{};
        ParameterInfo parameter{};
        SpeakerArrangement speakers = 0;
        for (const int wild : {-1, int(ids.size()), 9999, 32767, 1 << 30}) {
            for (const MediaType media : {kAudio, kEvent, MediaType(7)}) {
                component->getBusInfo(media, kInput, wild, &bus);
                component->getBusInfo(media, kInput, 0, nullptr);
                component->activateBus(media, kOutput, wild, true);
            }
            processor->getBusArrangement(kOutput, wild, &speakers);
            controller->getParameterInfo(wild, &parameter);
            controller->getParameterInfo(0, nullptr);
            const ParamID id = ParamID(wild);
            controller->getParamStringByValue(id, 2.0, text);
            controller->getParamStringByValue(id, 0.5, nullptr);
            controller->getParamValueByString(id, text, &value);
            controller->getParamValueByString(id, nullptr, nullptr);
            controller->normalizedParamToPlain(id, 0.5);
            controller->getParamNormalized(id);
            controller->setParamNormalized(id, NAN);
            if (midiMapping) midiMapping->getMidiControllerAssignment(wild, -1, int16_t(wild), nullptr);
        }
    }

private:
    void create() {
        PClassInfo info{};
        bool found = false;
        for (int i = 0; factory && !found && i < factory->countClasses(); ++i)
            found =
                factory->getClassInfo(i, &info) == kResultOk && fixedText(info.category) == kAudioEffectClass;
        if (!found) throw Error("The VST 3 module holds no audio effect.");
        className = fixedText(info.name);
        PFactoryInfo maker{};
        if (factory->getFactoryInfo(&maker) == kResultOk) vendorName = fixedText(maker.vendor);

        void* object = nullptr;
        if (factory->createInstance(info.cid, IComponent::iid, &object) != kResultOk || !object)
            throw Error("The plug-in could not be created through VST 3.");
        component.reset(static_cast<IComponent*>(object));
        processor = query<IAudioProcessor>(component.get());
        controller = query<IEditController>(component.get());
        if (!processor || !controller)
            throw Error(
                "The plug-in keeps its parameters in a separate object, which this host does not support.");
        midiMapping = query<IMidiMapping>(component.get());
    }

    void stop() {
        processor->setProcessing(false);
        component->setActive(false);
    }

    void sendController(int channel, int number, double value, int offset) {
        ParamID id = 0;
        if (midiMapping &&
            midiMapping->getMidiControllerAssignment(0, int16_t(channel), int16_t(number), &id) == kResultOk)
            changes.add(id, value, offset);
    }

    // In the order in which they depend on each other.
    const Module factory;
    HostApplication application;
    ComponentHandler handler;
    PlugFrame frame;
    ParameterChanges changes, changesOut;
    EventList events, eventsOut;
    Owned<IComponent> component;
    Owned<IAudioProcessor> processor;
    Owned<IEditController> controller;
    Owned<IPlugView> view;           // while it is open
    Owned<IMidiMapping> midiMapping; // can be missing

    std::string className, vendorName;
    std::vector<ParamID> ids;         // by index
    std::deque<MidiMessage> midiData; // the events of the block point into it
    Buses layout;
    double sampleRate = 44100;
};

} // namespace

std::unique_ptr<HostedPlugin> loadVst3(std::unique_ptr<SharedLibrary> library) {
    return std::make_unique<Vst3Plugin>(std::move(library));
}

} // namespace host
