#include "fake_gain.h"
#include "hosts/vst3_references.h"

#include <algorithm>

using namespace Vst;

namespace {

constexpr TUID kClassId = MakeTUID(1, 2, 3, 4);
constexpr ParamID kFirstId = 100; // ids that are no indices
constexpr ParamID kFirstControllerId = 1000;

void copy(char16_t* to, const std::string& text) {
    std::copy(text.begin(), text.end(), to);
    to[text.size()] = 0;
}

class FakeComponent final : public Object<IComponent, IAudioProcessor, IEditController, IMidiMapping> {
public:
    tresult queryInterface(const TUID& id, void** object) override {
        return Object::queryInterface(id == IPluginBase::iid ? IComponent::iid : id, object);
    }

    tresult initialize(FUnknown*) override { return kResultOk; }
    tresult terminate() override { return setComponentHandler(nullptr); }

    // IComponent
    tresult getControllerClassId(TUID*) override { return kResultFalse; }
    tresult setIoMode(int32_t) override { return kNotImplemented; }
    int32_t getBusCount(MediaType type, BusDirection direction) override {
        return type == kAudio ? (direction == kInput ? 2 : 1) : direction == kInput;
    }
    tresult getBusInfo(MediaType, BusDirection, int32_t, BusInfo*) override { return kNotImplemented; }
    tresult getRoutingInfo(RoutingInfo*, RoutingInfo*) override { return kNotImplemented; }
    tresult activateBus(MediaType type, BusDirection direction, int32_t index, TBool) override {
        return index >= 0 && index < getBusCount(type, direction) ? kResultOk : kInvalidArgument;
    }
    tresult setActive(TBool state) override {
        fakeLogRecord.running = state;
        gain.reset();
        return kResultOk;
    }
    tresult setState(IBStream* stream) override {
        std::vector<uint8_t> state;
        uint8_t piece[16];
        for (int32_t count = sizeof piece; stream && count > 0;
             state.insert(state.end(), piece, piece + count)) {
            count = 0;
            stream->read(piece, sizeof piece, &count);
        }
        return gain.load(state.data(), state.size()) ? kResultOk : kResultFalse;
    }
    tresult getState(IBStream* stream) override {
        std::vector<uint8_t> state = gain.save();
        return stream ? stream->write(state.data(), int32_t(state.size()), nullptr) : kInvalidArgument;
    }

    // IAudioProcessor
    tresult setBusArrangements(SpeakerArrangement*, int32_t, SpeakerArrangement* outputs,
                               int32_t count) override {
        return outputs && count == 1 && *outputs == SpeakerArr::kStereo ? kResultOk : kResultFalse;
    }
    tresult getBusArrangement(BusDirection, int32_t, SpeakerArrangement* arrangement) override {
        if (!arrangement) return kInvalidArgument;
        *arrangement = SpeakerArr::kStereo;
        return kResultOk;
    }
    tresult canProcessSampleSize(int32_t size) override {
        return size == kSample32 ? kResultOk : kResultFalse;
    }
    uint32_t getLatencySamples() override { return uint32_t(gain.latency()); }
    uint32_t getTailSamples() override { return kNoTail; }
    tresult setupProcessing(ProcessSetup* setup) override {
        if (!setup) return kInvalidArgument;
        fakeLogRecord.sampleRate = setup->sampleRate;
        fakeLogRecord.largestBlock = setup->maxSamplesPerBlock;
        return kResultOk;
    }
    tresult setProcessing(TBool) override { return kNotImplemented; }
    tresult process(ProcessData* data) override {
        if (!data) return kInvalidArgument;
        takeChanges(data->inputParameterChanges);
        takeEvents(data->inputEvents);
        if (const ProcessContext* context = data->processContext) {
            fakeLogRecord.tempo = context->tempo;
            fakeLogRecord.position = context->projectTimeMusic;
            fakeLogRecord.bar = context->barPositionMusic;
            fakeLogRecord.playing = context->state & ProcessContext::kPlaying;
        }
        if (data->numSamples <= 0) return kResultOk;

        ++fakeLogRecord.blocks;
        const auto channel = [](AudioBusBuffers* buses, int32_t count, int32_t bus, int32_t index) -> float* {
            if (!buses || bus >= count || !buses[bus].channelBuffers32 || index >= buses[bus].numChannels)
                return nullptr;
            return buses[bus].channelBuffers32[index];
        };
        for (int i = 0; i < 2; ++i)
            gain.process(channel(data->inputs, data->numInputs, 0, i),
                         channel(data->inputs, data->numInputs, 1, i),
                         channel(data->outputs, data->numOutputs, 0, i), data->numSamples, i);
        gain.advance(data->numSamples);
        return kResultOk;
    }

    // IEditController
    tresult setComponentState(IBStream*) override { return kNotImplemented; }
    int32_t getParameterCount() override { return FakeGain::kCount; }
    tresult getParameterInfo(int32_t index, ParameterInfo* info) override {
        if (!info || index < 0 || index >= FakeGain::kCount) return kInvalidArgument;
        *info = {};
        info->id = kFirstId + index;
        copy(info->title, FakeGain::kNames[index]);
        copy(info->units, FakeGain::unit(index));
        info->defaultNormalizedValue = FakeGain::kDefaults[index];
        info->flags = ParameterInfo::kCanAutomate;
        return kResultOk;
    }
    tresult getParamStringByValue(ParamID id, ParamValue value, char16_t* text) override {
        if (!text) return kInvalidArgument;
        FakeGain other;
        other.set(int(id - kFirstId), value);
        copy(text, other.text(int(id - kFirstId)));
        return kResultOk;
    }
    tresult getParamValueByString(ParamID id, char16_t* text, ParamValue* value) override {
        if (!text || !value) return kInvalidArgument;
        const std::string typed(text, text + std::u16string_view(text).size());
        *value =
            typed == "On" ? 1 : std::atof(typed.c_str()) / (id == kFirstId + FakeGain::kGain ? 200 : 100);
        return kResultOk;
    }
    ParamValue normalizedParamToPlain(ParamID, ParamValue value) override { return value; }
    ParamValue plainParamToNormalized(ParamID, ParamValue value) override { return value; }
    ParamValue getParamNormalized(ParamID id) override { return gain.get(int(id - kFirstId)); }
    tresult setParamNormalized(ParamID, ParamValue) override { return kResultOk; }
    tresult setComponentHandler(IComponentHandler* next) override {
        if (next) next->addRef();
        if (handler) handler->release();
        handler = next;
        return kResultOk;
    }
    IPlugView* createView(const char*) override { return nullptr; }

    // IMidiMapping
    tresult getMidiControllerAssignment(int32_t, int16_t, int16_t controller, ParamID* id) override {
        if (!id) return kInvalidArgument;
        *id = kFirstControllerId + controller;
        return kResultOk;
    }

private:
    void takeChanges(IParameterChanges* changes) {
        for (int i = 0; changes && i < changes->getParameterCount(); ++i) {
            IParamValueQueue* queue = changes->getParameterData(i);
            const int index = int(queue->getParameterId() - kFirstId);
            int32_t offset = 0;
            ParamValue value = 0;
            if (queue->getPoint(queue->getPointCount() - 1, &offset, &value) != kResultOk) continue;
            fakeLogRecord.changes.push_back({index, offset, value});
            const int latency = gain.latency();
            gain.set(index, value);
            if (handler && latency != gain.latency()) handler->restartComponent(kLatencyChanged);
        }
    }

    void takeEvents(IEventList* events) {
        const auto byte = [](float value) { return uint8_t(value * 127 + 0.5f); };
        for (int i = 0; events && i < events->getEventCount(); ++i) {
            Event event;
            if (events->getEvent(i, &event) != kResultOk) continue;
            FakeLog::Midi midi{event.sampleOffset, {}};
            if (event.type == Event::kNoteOnEvent)
                midi.bytes = {uint8_t(0x90 | event.noteOn.channel), uint8_t(event.noteOn.pitch),
                              byte(event.noteOn.velocity)};
            else if (event.type == Event::kNoteOffEvent)
                midi.bytes = {uint8_t(0x80 | event.noteOff.channel), uint8_t(event.noteOff.pitch),
                              byte(event.noteOff.velocity)};
            else if (event.type == Event::kDataEvent)
                std::copy_n(event.data.bytes, event.data.size, midi.bytes.begin());
            fakeLogRecord.midi.push_back(midi);
        }
    }

    void onUnused() override { delete this; }

    IComponentHandler* handler = nullptr;
    FakeGain gain;
};

class FakeFactory final : public IPluginFactory {
public:
    tresult queryInterface(const TUID&, void**) override { return kNoInterface; }
    uint32_t addRef() override { return 2; } // static, never deleted
    uint32_t release() override { return 1; }
    tresult getFactoryInfo(PFactoryInfo* info) override {
        *info = {"Nobody", "", "", kFactoryUnicode};
        return kResultOk;
    }
    int32_t countClasses() override { return 2; }
    tresult getClassInfo(int32_t index, PClassInfo* info) override {
        // Something else stands first, as in modules with a separate controller.
        *info = {index ? kClassId : TUID{}, kManyInstances, "Something else", "Nothing"};
        if (index) {
            std::strcpy(info->category, kAudioEffectClass);
            std::strcpy(info->name, "Fake gain");
        }
        return kResultOk;
    }
    tresult createInstance(const TUID& classId, const TUID& interfaceId, void** object) override {
        if (classId != kClassId) return kNoInterface;
        auto* component = new FakeComponent; // released by the host
        const tresult result = component->queryInterface(interfaceId, object);
        component->release();
        return result;
    }
};

} // namespace

extern "C" {

[[gnu::visibility("default")]] bool ModuleEntry(void* library) { return library && ++fakeLogRecord.modules; }
[[gnu::visibility("default")]] bool ModuleExit() { return --fakeLogRecord.modules >= 0; }
[[gnu::visibility("default")]] IPluginFactory* GetPluginFactory() {
    static FakeFactory factory;
    return &factory;
}
}
