#include "effect/vocoder/kernel.h"

#include "effect/vocoder/output_stage.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include <xmmintrin.h>

const VocoderVariant VocoderVariants[VocoderVariantCount] = {
    {"SSE2", ProcessBandsSse2, true},
    {"AVX", ProcessBandsAvx, bool(__builtin_cpu_supports("avx"))},
    {"AVX2", ProcessBandsAvx2, __builtin_cpu_supports("avx2") && __builtin_cpu_supports("fma")},
    {"AVX-512", ProcessBandsAvx512,
     __builtin_cpu_supports("avx512f") && __builtin_cpu_supports("avx512vl") &&
         __builtin_cpu_supports("avx512dq")},
};

namespace {

/// Numbers that are almost 0 take the processor hundreds of cycles each, and silence is full of them.
class DenormalsOff {
public:
    DenormalsOff() : before_(_mm_getcsr()) { _mm_setcsr(before_ | 0x8040); }
    ~DenormalsOff() { _mm_setcsr(before_); }
    DenormalsOff(const DenormalsOff&) = delete;

private:
    unsigned before_;
};

/// tanh(pi x) / tanh(pi) from 0 to 1, in a form that the compiler can work out for several samples at a time.
double Bend(double x) {
    constexpr double PerTanhPi = 1.0037418731973213;
    // e^(2 pi x) is the 16th power of a short series.
    const double z = x * (std::numbers::pi / 8);
    double e = 1.0;
    for (int k = 9; k > 0; --k) e = 1.0 + e * z * (1.0 / k);
    for (int k = 0; k < 4; ++k) e *= e;
    return (e - 1.0) / (e + 1.0) * PerTanhPi;
}

/// The bent signal and even harmonics of it. The amount moves by `step` from sample to sample.
void Saturate(const float* in, float* out, int count, double amount, double step) {
    for (int i = 0; i < count; ++i, amount += step) {
        const double x = in[i], size = std::fabs(x), bent = Bend(std::min(size, 1.0));
        const double even = (bent - size) * (bent - size);
        out[i] = static_cast<float>((even + std::copysign(bent, x)) * amount + x * (1.0 - amount));
    }
}

/// What is no number, or 120 dB above full scale, is a fault further up and counts as silence.
void ReadSane(const float* in, float* out, int count) {
    for (int i = 0; i < count; ++i) {
        const float x = in ? in[i] : 0.0f;
        out[i] = std::fabs(x) < 1e6f ? x : 0.0f;
    }
}

} // namespace

VocoderRouting::VocoderRouting(const VocoderParameters& parameters, int channels, const float* const* inputs)
    : isMono(channels == 2 && parameters.lrEncoding) {
    for (int c = 0; c < channels; ++c) {
        carrier[c] = inputs[isMono ? 0 : c];
        modulator[c] = inputs[isMono ? 1 : VocoderMaxChannels + c];
        if (parameters.swap) std::swap(carrier[c], modulator[c]);
    }
}

// --- A voice ----------------------------------------------------------------------------------------------

namespace {

using Array = VocoderBandArray<double>;
constexpr Array VocoderFilterBank::*FilterValues[] = {&VocoderFilterBank::gain, &VocoderFilterBank::c1,
                                                      &VocoderFilterBank::c2, &VocoderFilterBank::loudness,
                                                      &VocoderFilterBank::power};
constexpr Array VocoderBandPlan::*DetectorValues[] = {&VocoderBandPlan::rmsKeep, &VocoderBandPlan::hold,
                                                      &VocoderBandPlan::attack, &VocoderBandPlan::release};
constexpr Array VocoderBandEffects::*EffectValues[] = {
    &VocoderBandEffects::gain, &VocoderBandEffects::ratioOffset, &VocoderBandEffects::whitening,
    &VocoderBandEffects::gateThreshold, &VocoderBandEffects::gateRatio};

template<class Part, size_t Count>
bool AreEqual(const Part& a, const Part& b, Array Part::*const (&values)[Count]) {
    return std::ranges::all_of(values,
                               [&](auto each) { return std::memcmp(a.*each, b.*each, sizeof(Array)) == 0; });
}

template<class Part, size_t Count>
void Move(Part& part, const Part& target, double share, Array Part::*const (&values)[Count]) {
    for (const auto each : values)
        for (int b = 0; b < VocoderBandRoom; ++b)
            (part.*each)[b] += share * ((target.*each)[b] - (part.*each)[b]);
}

/// Begins with empty filters and the levels that the bands at the same places had.
void Refill(VocoderBankState& state, int count, const VocoderBankState& before, int countBefore) {
    state = {};
    for (int b = 0; b < count; ++b) {
        const int place = count == countBefore ? b : b * std::max(countBefore - 1, 0) / (count - 1);
        state.meanSquare[b] = before.meanSquare[place];
        state.level[b] = before.level[place];
    }
}

} // namespace

bool VocoderKernel::Voice::IsAt(const Target& target) const {
    return AreEqual(plan.carrier, target.plan.carrier, FilterValues) &&
           AreEqual(plan.modulator, target.plan.modulator, FilterValues) &&
           AreEqual(plan, target.plan, DetectorValues) &&
           AreEqual(block.start, target.block.start, EffectValues);
}

bool VocoderKernel::Voice::HasFiltersOf(const Voice& other) const {
    return layout.bandCount == other.layout.bandCount && layout.carrierOrder == other.layout.carrierOrder &&
           layout.modulatorOrder == other.layout.modulatorOrder && layout.swap == other.layout.swap &&
           layout.lrEncoding == other.layout.lrEncoding &&
           AreEqual(plan.carrier, other.plan.carrier, FilterValues) &&
           AreEqual(plan.modulator, other.plan.modulator, FilterValues);
}

/// Filters and detectors move from tile to tile, which nobody hears, and what is done with the bands' signals
/// from sample to sample.
void VocoderKernel::Voice::Approach(const Target& target, int length, int left) {
    if (length == left) {
        plan = target.plan;
    } else {
        const double share = static_cast<double>(length) / left;
        Move(plan.carrier, target.plan.carrier, share, FilterValues);
        Move(plan.modulator, target.plan.modulator, share, FilterValues);
        Move(plan, target.plan, share, DetectorValues);
        plan.carrier.FollowGain();
        plan.modulator.FollowGain();
        plan.holds |= target.plan.holds;
    }
    const double perSample = 1.0 / left;
    for (const auto each : EffectValues)
        for (int b = 0; b < VocoderBandRoom; ++b)
            (block.steps.*each)[b] = ((target.block.start.*each)[b] - (block.start.*each)[b]) * perSample;
    block.gate |= target.block.gate;
    block.whitening |= target.block.whitening;
    block.moves = true;
}

void VocoderKernel::Voice::Arrive(const Target& target, int length, int left) {
    if (length == left) {
        block = target.block;
        return;
    }
    for (const auto each : EffectValues)
        for (int b = 0; b < VocoderBandRoom; ++b) (block.start.*each)[b] += length * (block.steps.*each)[b];
}

// --- The kernel -------------------------------------------------------------------------------------------

VocoderKernel::VocoderKernel(const VocoderVariant& variant) : variant_(&variant) {}

VocoderKernel::VocoderKernel() : VocoderKernel(VocoderVariants[0]) {
    for (const VocoderVariant& variant : VocoderVariants)
        if (variant.isUsable) variant_ = &variant;
}

void VocoderKernel::SetFormat(int channels) {
    channels_ = std::clamp(channels, 0, VocoderMaxChannels);
    sounds_ = false;
    fadeLeft_ = 0;
    for (VocoderChannelState& state : playing_->states)
        for (VocoderBankState* bank : {&state.carrier, &state.modulator}) {
            VocoderBankState silent;
            // Frozen levels stay: hosts start anew whenever they like.
            if (playing_->block.freeze) std::copy_n(bank->level, VocoderBandRoom, silent.level);
            *bank = silent;
        }
}

VocoderLevels VocoderKernel::GetLevels(const VocoderBands& bands) const {
    if (frozenVersion_ != bands.frozenVersion) return bands.frozenLevels;
    VocoderLevels levels;
    for (int c = 0; c < VocoderMaxChannels; ++c) {
        std::copy_n(playing_->states[c].carrier.level, VocoderMaxBands, levels.carrier[c]);
        std::copy_n(playing_->states[c].modulator.level, VocoderMaxBands, levels.modulator[c]);
    }
    return levels;
}

void VocoderKernel::Start(const Layout& layout, const Target& target, const VocoderPlan& plan,
                          const VocoderBands& bands, const VocoderParameters& parameters) {
    std::swap(playing_, leaving_);
    Voice &voice = *playing_, &before = *leaving_;
    before.from = before.to;
    before.block.moves = false;
    before.block.steps = {};
    if (before.layout.lrEncoding && channels_ == 2) before.states[1] = {}; // of an earlier time

    voice.layout = layout;
    voice.plan = target.plan;
    voice.block = target.block;
    voice.from = voice.to = parameters;
    if (plan.sources.own)
        voice.sources.own = true;
    else
        voice.sources = plan.sources;

    const bool goesOn = sounds_ && voice.HasFiltersOf(before);
    for (int c = 0; c < channels_; ++c) {
        const VocoderChannelState& from = before.states[c];
        VocoderChannelState& state = voice.states[c];
        if (goesOn) {
            state = from;
        } else {
            Refill(state.carrier, layout.bandCount, from.carrier, before.layout.bandCount);
            Refill(state.modulator, layout.bandCount, from.modulator, before.layout.bandCount);
        }
        if (parameters.freeze && frozenVersion_ != bands.frozenVersion) {
            std::copy_n(bands.frozenLevels.carrier[c], VocoderMaxBands, state.carrier.level);
            std::copy_n(bands.frozenLevels.modulator[c], VocoderMaxBands, state.modulator.level);
        }
    }
    frozenVersion_ = bands.frozenVersion;

    const auto samples = [&](double seconds) { return static_cast<int>(seconds * plan.sampleRate) + 1; };
    fadeLength_ = samples(goesOn ? 0.01 : 0.02);
    fadeLeft_ = sounds_ ? fadeLength_ + (goesOn ? 0 : samples(0.03)) : 0;
    if (IsFilling()) {
        // Slow detectors find their level before anybody hears them, and what sets in then is no new note.
        for (double& attack : voice.plan.attack) attack = std::min(attack, std::exp(-1.0 / samples(0.002)));
        for (VocoderChannelState& state : voice.states) {
            std::fill_n(state.carrier.recent, VocoderBandRoom, 1e3);
            std::fill_n(state.carrier.age, VocoderBandRoom, -samples(0.3));
        }
    }
    sounds_ = true;
}

void VocoderKernel::Process(const VocoderPlan& plan, const VocoderBands& bands,
                            const VocoderParameters& parameters, const float* const* inputs,
                            float* const* outputs, int count) {
    if (count <= 0) return;
    Target target{plan.bands, {}};
    const double threshold = parameters.gate * parameters.gate;
    VocoderBlock& block = target.block;
    block.mode = std::clamp(parameters.mode, VocoderMode::Vocoder, VocoderMode::DualInversion);
    block.freeze = parameters.freeze;
    block.gate = threshold > 1e-20;
    for (int b = 0; b < plan.bands.bandCount; ++b) {
        const double eq = bands.eq[b];
        const double whitening = std::min(parameters.whitening + plan.whiteningOffsets[b], 1.0);
        const bool isWhitened = whitening > 0.0001;
        block.whitening |= isWhitened;
        block.start.whitening[b] = isWhitened ? whitening : 0.0;
        block.start.gain[b] = plan.hasSource[b] ? eq * eq * plan.normalization : 0.0;
        block.start.ratioOffset[b] = plan.ratioOffsets[b];
        block.start.gateThreshold[b] = threshold * plan.gateThresholdFactors[b];
        block.start.gateRatio[b] = parameters.gateRatio * plan.gateRatioFactors[b];
    }

    const Layout layout = {plan.bands.bandCount, plan.bands.carrier.order, plan.bands.modulator.order,
                           parameters.swap,      parameters.lrEncoding,    block.mode,
                           plan.sourcesVersion,  parameters.settings};
    if (!sounds_ || (layout != playing_->layout && fadeLeft_ == 0)) {
        Start(layout, target, plan, bands, parameters);
    } else {
        playing_->to = parameters;
        playing_->to.swap = playing_->layout.swap;
        playing_->to.lrEncoding = playing_->layout.lrEncoding;
        playing_->block.freeze = parameters.freeze;
    }
    const bool moves = layout == playing_->layout && !IsFilling() && !playing_->IsAt(target);
    Play(moves ? &target : nullptr, inputs, outputs, count);
}

void VocoderKernel::Continue(const float* const* inputs, float* const* outputs, int count) {
    Play(nullptr, inputs, outputs, count);
}

void VocoderKernel::Play(const Target* target, const float* const* inputs, float* const* outputs, int count) {
    const DenormalsOff denormalsOff;
    using Signals = float[2 * VocoderMaxChannels][VocoderTile];
    for (int first = 0; first < count; first += VocoderTile) {
        const int length = std::min(VocoderTile, count - first);
        // Every input is read before any output is written: a host may pass the same memory for both.
        Signals in, out;
        const float* from[2 * VocoderMaxChannels];
        float *to[VocoderMaxChannels], *old[VocoderMaxChannels];
        for (int c = 0; c < channels_; ++c) {
            for (const int input : {c, VocoderMaxChannels + c}) {
                ReadSane(inputs[input] ? inputs[input] + first : nullptr, in[input], length);
                from[input] = in[input];
            }
            to[c] = out[c];
            old[c] = out[VocoderMaxChannels + c];
        }
        if (target) playing_->Approach(*target, length, count - first);
        PlayTile(*playing_, from, to, first, length, count);
        if (target) playing_->Arrive(*target, length, count - first);
        if (fadeLeft_ > 0) {
            PlayTile(*leaving_, from, old, first, length, count);
            for (int i = 0; i < length; ++i) {
                const float t = static_cast<float>(std::clamp(fadeLeft_ - i, 0, fadeLength_)) /
                                static_cast<float>(fadeLength_);
                const float share = t * t * (3.0f - 2.0f * t);
                for (int c = 0; c < channels_; ++c) to[c][i] += share * (old[c][i] - to[c][i]);
            }
            fadeLeft_ = std::max(fadeLeft_ - length, 0);
        }
        for (int c = 0; c < channels_; ++c) std::copy_n(to[c], length, outputs[c] + first);
    }
    playing_->from = playing_->to;
}

void VocoderKernel::PlayTile(Voice& voice, const float* const* inputs, float* const* outputs, int first,
                             int length, int count) {
    const VocoderParameters &from = voice.from, &to = voice.to;
    const VocoderRouting routing(to, channels_, inputs);
    for (int c = 0; c < channels_; ++c) {
        if (routing.isMono && c > 0)
            std::copy_n(outputs[0], length, outputs[c]);
        else
            Filter(voice, c, routing.carrier[c], routing.modulator[c], outputs[c], first, length, count);
    }
    const VocoderOutputStage output({from.volume, to.volume}, {from.panorama, to.panorama}, count);
    output.Apply<false>(outputs, outputs, channels_, first, length);
    const auto addDry = [&](const float* const* signal, VocoderRamp volume, VocoderRamp panorama) {
        const VocoderOutputStage dry(volume, routing.isMono ? VocoderRamp{0, 0} : panorama, count);
        if (!dry.IsSilent()) dry.Apply<true>(signal, outputs, channels_, first, length);
    };
    addDry(routing.carrier, {from.carrierVolume, to.carrierVolume},
           {from.carrierPanorama, to.carrierPanorama});
    addDry(routing.modulator, {from.modulatorVolume, to.modulatorVolume},
           {from.modulatorPanorama, to.modulatorPanorama});
}

void VocoderKernel::Filter(Voice& voice, int channel, const float* carrier, const float* modulator,
                           float* out, int first, int length, int count) {
    const VocoderParameters &from = voice.from, &to = voice.to;
    float carrierRoom[VocoderTile], modulatorRoom[VocoderTile], ratio[VocoderTile];
    const auto saturate = [&](const float* in, VocoderRamp amount, float* room) -> const float* {
        if (std::max(amount.from, amount.to) <= 1e-5) return in;
        Saturate(in, room, length, amount.At(first, count), (amount.to - amount.from) / count);
        return room;
    };
    carrier = saturate(carrier, {from.carrierSaturation, to.carrierSaturation}, carrierRoom);
    modulator = saturate(modulator, {from.modulatorSaturation, to.modulatorSaturation}, modulatorRoom);
    for (int i = 0; i < length; ++i)
        ratio[i] = static_cast<float>(VocoderRamp{from.ratio, to.ratio}.At(first + i, count));
    VocoderChannelState& state = voice.states[channel];
    variant_->process(voice.plan, voice.sources, voice.block, state, scratch_,
                      {carrier, modulator, ratio, out, length});

    // Loud signals and steep settings together can overflow. That must not stay in the filters.
    if (std::all_of(out, out + length, [](float x) { return std::isfinite(x); })) return;
    state = VocoderChannelState();
    std::fill_n(out, length, 0.0f);
}
