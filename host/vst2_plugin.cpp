#include "vst2_plugin.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>
#include <numeric>

using namespace Vst2;

namespace host {
namespace {

/// The interface names no size for texts; plug-ins write more than the 8 characters it once meant.
constexpr size_t kTextSize = 1024;

EntryProc entryOf(const SharedLibrary& library) {
    const auto entry = library.find<EntryProc>("VSTPluginMain");
    return entry ? entry : library.find<EntryProc>("main");
}

struct Arrangement {
    int32_t type;
    int channels;
};
constexpr Arrangement kArrangements[] = {
    {kSpeakerArrEmpty, 0},  {kSpeakerArrMono, 1},    {kSpeakerArrStereo, 2}, {kSpeakerArr40Music, 4},
    {kSpeakerArr40Cine, 4}, {kSpeakerArr50, 5},      {kSpeakerArr51, 6},     {kSpeakerArr60Music, 6},
    {kSpeakerArr60Cine, 6}, {kSpeakerArr70Music, 7}, {kSpeakerArr70Cine, 7}, {kSpeakerArr80Music, 8},
    {kSpeakerArr80Cine, 8}, {kSpeakerArr71Music, 8}, {kSpeakerArr71Cine, 8},
};

VstSpeakerArrangement arrangementOf(int channels) {
    const auto* row = std::ranges::find(kArrangements, channels, &Arrangement::channels);
    return {row == std::end(kArrangements) ? int32_t(kSpeakerArrUserDefined) : row->type, channels, {}};
}

int pinsOf(const std::vector<int>& widths) { return std::accumulate(widths.begin(), widths.end(), 0); }

/// One flat list of channels, as the interface wants it; what the block lacks is null.
std::vector<float*> flatten(const std::vector<AudioBlock::Bus>& buses, const std::vector<int>& widths) {
    std::vector<float*> channels;
    for (size_t bus = 0; bus < widths.size(); ++bus)
        for (int i = 0; i < widths[bus]; ++i)
            channels.push_back(bus < buses.size() && i < int(buses[bus].size()) ? buses[bus][i] : nullptr);
    return channels;
}

} // namespace

bool Vst2Plugin::offeredBy(const SharedLibrary& library) { return entryOf(library) != nullptr; }

Vst2Plugin::Vst2Plugin(std::unique_ptr<SharedLibrary> file) : library(std::move(file)) {
    const EntryProc entry = entryOf(*library);
    if (!entry) throw Error("The file has no VST 2.4 interface (it exports no VSTPluginMain).");
    effect = entry(hostCallback);
    if (!effect || effect->magic != kEffectMagic || !effect->dispatcher)
        throw Error("The plug-in could not be created through VST 2.4.");
    effect->user = this;
    call(effOpen);
    prepare(sampleRate, largestBlock);
    for (int i = 0; i < effect->numParams; ++i) defaults.push_back(parameter(i));
}

Vst2Plugin::~Vst2Plugin() {
    call(effStopProcess);
    call(effMainsChanged, 0, 0);
    call(effClose);
}

intptr_t Vst2Plugin::hostCallback(AEffect* effect, int32_t opcode, int32_t, intptr_t, void* ptr, float) {
    // During its creation a plug-in already asks, and we do not know it yet.
    auto* self = effect ? static_cast<Vst2Plugin*>(effect->user) : nullptr;
    const auto answer = [ptr](const char* text) -> intptr_t {
        if (!ptr) return 0;
        std::strcpy(static_cast<char*>(ptr), text);
        return 1;
    };
    switch (opcode) {
    case audioMasterVersion: return kVstVersion;
    case audioMasterGetTime: return self && self->timeKnown ? reinterpret_cast<intptr_t>(&self->time) : 0;
    case audioMasterGetSampleRate: return self ? intptr_t(self->sampleRate) : 44100;
    case audioMasterGetBlockSize: return self ? self->largestBlock : 1024;
    case audioMasterGetCurrentProcessLevel:
        return self && self->quirks.live ? kVstProcessLevelRealtime : kVstProcessLevelOffline;
    case audioMasterGetVendorString:
    case audioMasterGetProductString: return answer("ombrel-host");
    case audioMasterIOChanged:
    case audioMasterProcessEvents:
    case audioMasterWantMidi: return 1;
    default: return 0;
    }
}

intptr_t Vst2Plugin::call(int32_t opcode, int32_t index, intptr_t value, void* ptr, float opt) {
    return effect->dispatcher(effect, opcode, index, value, ptr, opt);
}

std::string Vst2Plugin::text(int32_t opcode, int32_t index) {
    char buffer[kTextSize] = {};
    call(opcode, index, 0, buffer);
    return {buffer, strnlen(buffer, kTextSize)};
}

std::string Vst2Plugin::name() { return text(effGetEffectName); }
std::string Vst2Plugin::vendor() { return text(effGetVendorString); }

std::vector<Parameter> Vst2Plugin::parameters() {
    std::vector<Parameter> list;
    for (int i = 0; i < effect->numParams; ++i)
        list.push_back({text(effGetParamName, i), text(effGetParamLabel, i), parameterText(i), parameter(i),
                        defaults[i], true});
    return list;
}

double Vst2Plugin::parameter(int index) { return effect->getParameter(effect, index); }
std::string Vst2Plugin::parameterText(int index) { return text(effGetParamDisplay, index); }
void Vst2Plugin::setParameter(int index, double value) { effect->setParameter(effect, index, float(value)); }
void Vst2Plugin::automate(int index, double value, int) { setParameter(index, value); }

void Vst2Plugin::sendMidi(const MidiMessage& message, int offset) {
    waitingMidi.push_back({kVstMidiType,
                           sizeof(VstMidiEvent),
                           offset,
                           kVstMidiEventIsRealtime,
                           0,
                           0,
                           {message[0], message[1], message[2], 0},
                           0,
                           0,
                           {}});
}

bool Vst2Plugin::arrange(int channels) {
    VstSpeakerArrangement inputs = arrangementOf(channels), outputs = inputs;
    call(effMainsChanged, 0, 0);
    const bool accepted = call(effSetSpeakerArrangement, 0, reinterpret_cast<intptr_t>(&inputs), &outputs);
    call(effMainsChanged, 0, 1);
    layout = {};
    return accepted;
}

std::vector<int> Vst2Plugin::busWidths(int32_t pinRequest, int pins) {
    std::vector<int> widths;
    for (int pin = 0; pin < pins; pin += widths.back()) {
        VstPinProperties properties{};
        const bool known = call(pinRequest, pin, 0, &properties);
        int width = known ? 1 : 2;
        if (properties.flags & kVstPinIsStereo) width = 2;
        if (properties.flags & kVstPinUseSpeaker)
            for (const Arrangement& row : kArrangements)
                if (row.type == properties.arrangementType) width = std::max(row.channels, 1);
        widths.push_back(std::min(width, pins - pin));
    }
    return widths;
}

Buses Vst2Plugin::buses() {
    // A plug-in may change its pins at any time, and would run off the end of shorter arrays.
    if (pinsOf(layout.inputs) != effect->numInputs || pinsOf(layout.outputs) != effect->numOutputs)
        layout = {busWidths(effGetInputProperties, effect->numInputs),
                  busWidths(effGetOutputProperties, effect->numOutputs)};
    return layout;
}

void Vst2Plugin::prepare(double rate, int block) {
    call(effStopProcess);
    call(effMainsChanged, 0, 0);
    sampleRate = rate;
    largestBlock = block;
    call(effSetSampleRate, 0, 0, nullptr, float(rate));
    call(effSetBlockSize, 0, block);
    call(effMainsChanged, 0, 1);
    call(effStartProcess);
}

void Vst2Plugin::sendWaitingMidi() {
    if (waitingMidi.empty()) return;
    std::vector<std::byte> storage(sizeof(VstEvents) + waitingMidi.size() * sizeof(VstEvent*));
    auto* block = new (storage.data()) VstEvents{int32_t(waitingMidi.size()), 0, {}};
    VstEvent** list = block->events;
    for (VstMidiEvent& event : waitingMidi) *list++ = reinterpret_cast<VstEvent*>(&event);
    call(effProcessEvents, 0, 0, block);
    waitingMidi.clear();
}

void Vst2Plugin::process(AudioBlock& block, const Transport* transport) {
    timeKnown = transport != nullptr;
    if (transport) {
        const double bar = 4.0 * transport->numerator / transport->denominator;
        const int32_t wasPlaying = time.flags & kVstTransportPlaying;
        const int32_t playing = transport->playing ? kVstTransportPlaying : 0;
        time = {};
        time.samplePos = double(transport->sample);
        time.sampleRate = sampleRate;
        time.ppqPos = transport->position;
        time.tempo = transport->tempo;
        time.barStartPos = std::floor(transport->position / bar) * bar;
        time.timeSigNumerator = transport->numerator;
        time.timeSigDenominator = transport->denominator;
        time.flags = playing | (playing != wasPlaying ? kVstTransportChanged : 0) | kVstPpqPosValid |
                     kVstTempoValid | kVstBarsValid | kVstTimeSigValid;
    }
    sendWaitingMidi();

    const Buses widths = buses();
    std::vector<float*> inputs = flatten(block.inputs, widths.inputs);
    std::vector<float*> outputs = flatten(block.outputs, widths.outputs);
    effect->processReplacing(effect, block.inputs.empty() ? nullptr : inputs.data(),
                             block.outputs.empty() ? nullptr : outputs.data(), block.frames);
}

int Vst2Plugin::latency() { return effect->initialDelay; }

Bytes Vst2Plugin::saveState() {
    void* data = nullptr;
    const intptr_t size = call(effGetChunk, 0, 0, &data);
    if (size <= 0 || !data) throw Error("The plug-in could not save its state.");
    const auto* bytes = static_cast<const uint8_t*>(data);
    return {bytes, bytes + size};
}

bool Vst2Plugin::loadState(const Bytes& state) {
    Bytes copy = state; // the interface lets the plug-in write into it
    return call(effSetChunk, 0, intptr_t(copy.size()), copy.data()) != 0;
}

void Vst2Plugin::misuse() {
    char buffer[kTextSize];
    constexpr int32_t kWithPointer[] = {
        effGetParamLabel,
        effGetParamDisplay,
        effGetParamName,
        effGetInputProperties,
        effGetOutputProperties,
        effGetEffectName,
        effGetVendorString,
        effGetProductString,
        effGetProgramName,
        effString2Parameter,
        effCanDo,
        effProcessEvents,
        effGetChunk,
        effSetChunk,
        effGetParameterProperties,
        effGetSpeakerArrangement,
        effSetSpeakerArrangement,
        -1,
        9999,
    };
    for (const int32_t opcode : kWithPointer) call(opcode);
    for (const int index : {-1, effect->numParams, 32767, 1 << 30}) {
        for (const int32_t opcode : {effGetParamLabel, effGetParamDisplay, effGetParamName,
                                     effGetInputProperties, effGetOutputProperties})
            call(opcode, index, 0, buffer);
        setParameter(index, 0.5);
        parameter(index);
    }
    for (const int frames : {-1, 0, 64}) effect->processReplacing(effect, nullptr, nullptr, frames);
}

} // namespace host
