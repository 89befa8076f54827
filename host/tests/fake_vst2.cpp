#include "fake_gain.h"
#include "hosts/vst2_api.h"

using namespace Vst2;

namespace {

struct FakeEffect {
    AEffect record{};
    AudioMasterCallback host;
    FakeGain gain;
    std::vector<uint8_t> chunk;
};

FakeEffect& of(AEffect* effect) { return *static_cast<FakeEffect*>(effect->object); }

intptr_t copy(void* to, const std::string& text) {
    if (to) std::memcpy(to, text.c_str(), text.size() + 1);
    return to != nullptr;
}

intptr_t pin(void* ptr, int32_t index, int32_t count) {
    if (!ptr || index < 0 || index >= count) return 0;
    auto& properties = *static_cast<VstPinProperties*>(ptr);
    properties.flags = kVstPinIsActive | kVstPinIsStereo;
    properties.arrangementType = kSpeakerArrStereo;
    return copy(properties.label, "Pin " + std::to_string(index));
}

intptr_t dispatch(AEffect* effect, int32_t opcode, int32_t index, intptr_t value, void* ptr, float opt) {
    FakeEffect& self = of(effect);
    switch (opcode) {
    case effClose: delete &self; return 1;
    case effGetEffectName: return copy(ptr, "Fake gain");
    case effGetVendorString: return copy(ptr, "Nobody");
    case effGetParamName:
        return copy(ptr, index >= 0 && index < FakeGain::kCount ? FakeGain::kNames[index] : "");
    case effGetParamLabel: return copy(ptr, FakeGain::unit(index));
    case effGetParamDisplay: return copy(ptr, self.gain.text(index));
    case effGetInputProperties: return pin(ptr, index, 4);
    case effGetOutputProperties: return pin(ptr, index, 2);
    case effSetSampleRate: fakeLogRecord.sampleRate = opt; return 0;
    case effSetBlockSize: fakeLogRecord.largestBlock = int(value); return 0;
    case effMainsChanged:
        fakeLogRecord.running = value;
        self.gain.reset();
        return 0;
    case effSetSpeakerArrangement: {
        const auto* outputs = static_cast<VstSpeakerArrangement*>(ptr);
        return outputs && outputs->numChannels == 2;
    }
    case effGetChunk:
        if (!ptr) return 0;
        self.chunk = self.gain.save();
        *static_cast<void**>(ptr) = self.chunk.data();
        return intptr_t(self.chunk.size());
    case effSetChunk: return self.gain.load(static_cast<uint8_t*>(ptr), size_t(value));
    case effProcessEvents: {
        const auto* events = static_cast<VstEvents*>(ptr);
        for (int i = 0; events && i < events->numEvents; ++i) {
            VstMidiEvent event;
            std::memcpy(&event, events->events[i], sizeof event);
            if (event.type == kVstMidiType)
                fakeLogRecord.midi.push_back(
                    {event.deltaFrames, {event.midiData[0], event.midiData[1], event.midiData[2]}});
        }
        return 1;
    }
    default: return 0;
    }
}

void process(AEffect* effect, float** inputs, float** outputs, int32_t frames) {
    if (!outputs || frames <= 0) return;
    FakeEffect& self = of(effect);
    const intptr_t answer =
        self.host(effect, audioMasterGetTime, 0, kVstTempoValid | kVstPpqPosValid, nullptr, 0);
    if (const auto* time = reinterpret_cast<VstTimeInfo*>(answer)) {
        fakeLogRecord.tempo = time->tempo;
        fakeLogRecord.position = time->ppqPos;
        fakeLogRecord.bar = time->barStartPos;
        fakeLogRecord.playing = time->flags & kVstTransportPlaying;
    }
    ++fakeLogRecord.blocks;
    for (int i = 0; i < 2; ++i)
        self.gain.process(inputs ? inputs[i] : nullptr, inputs ? inputs[2 + i] : nullptr, outputs[i], frames,
                          i);
    self.gain.advance(frames);
}

void setParameter(AEffect* effect, int32_t index, float value) {
    FakeEffect& self = of(effect);
    fakeLogRecord.changes.push_back({index, 0, value});
    self.gain.set(index, value);
    if (effect->initialDelay != self.gain.latency()) {
        effect->initialDelay = self.gain.latency();
        self.host(effect, audioMasterIOChanged, 0, 0, nullptr, 0);
    }
}

float getParameter(AEffect* effect, int32_t index) { return of(effect).gain.get(index); }

} // namespace

extern "C" {

[[gnu::visibility("default")]] AEffect* VSTPluginMain(AudioMasterCallback host) {
    if (!host(nullptr, audioMasterVersion, 0, 0, nullptr, 0)) return nullptr;
    auto* self = new FakeEffect{{}, host, {}, {}}; // deleted by effClose
    AEffect& record = self->record;
    record.magic = kEffectMagic;
    record.dispatcher = dispatch;
    record.setParameter = setParameter;
    record.getParameter = getParameter;
    record.processReplacing = process;
    record.numParams = FakeGain::kCount;
    record.numInputs = 4;
    record.numOutputs = 2;
    record.flags = effFlagsCanReplacing | effFlagsProgramChunks;
    record.object = self;
    return &record;
}

[[gnu::visibility("default")]] FakeLog* fakeLog() { return &fakeLogRecord; }
}
