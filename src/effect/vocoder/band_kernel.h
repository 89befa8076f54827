// The vocoder's inner loops, once per instruction set: `bands_*.cpp` include this file and export
// `ProcessBands` under a name of their own. Everything is local to the file and no standard-library template
// is used, because the linker would share it with code for older processors.

#include "effect/vocoder/bands.h"
#include "effect/vocoder/lanes.h"

namespace {

constexpr int Tile = VocoderTile;
using Mode = VocoderMode;

/// `Sections` filters in a row, for one vector of bands.
///
/// The delays are those of the transposed direct form II. Within the tile the sections run in the plain form
/// y[n] = x[n] - x[n-2] + c1 y[n-1] + c2 y[n-2], which leaves the least between one sample and the next, and
/// the gain that all of them have in common is applied at the end.
template<int Sections> void FilterChain(const VocoderFilterBank& bank, double (*delays)[2][VocoderBandRoom],
                                        int band, const Doubles* in, Doubles* out, int count) {
    const Doubles c1 = Load(bank.c1 + band), c2 = Load(bank.c2 + band);
    const Doubles gain = Load(bank.gain + band), perGain = Load(bank.perGain + band);
    Doubles total = gain;
    for (int k = 1; k < Sections; ++k) total *= gain;

    Doubles y1[Sections], y2[Sections] = {}; // one sample ago and two
    Doubles x = in[0], scale = perGain;
    for (int k = 0; k < Sections; ++k, scale *= perGain) x = y1[k] = x + Load(delays[k][0] + band) * scale;
    out[0] = x * total;
    if (count > 1) {
        x = in[1], scale = perGain;
        for (int k = 0; k < Sections; ++k, scale *= perGain) {
            y2[k] = y1[k];
            x = y1[k] = c1 * y1[k] + (x + Load(delays[k][1] + band) * scale);
        }
        out[1] = x * total;
    }
    for (int i = 2; i < count; ++i) {
        x = in[i];
        Doubles x2 = in[i - 2];
        for (int k = 0; k < Sections; ++k) {
            const Doubles y = c1 * y1[k] + (c2 * y2[k] + (x - x2));
            x2 = y2[k];
            y2[k] = y1[k];
            x = y1[k] = y;
        }
        out[i] = x * total;
    }

    Doubles x1 = in[count - 1], x2 = count > 1 ? in[count - 2] : x1;
    scale = gain;
    for (int k = 0; k < Sections; ++k, scale *= gain) {
        double *z0 = delays[k][0] + band, *z1 = delays[k][1] + band;
        At(z0) = c1 * y1[k] * scale + (count > 1 ? (c2 * y2[k] - x2) * scale : Load(z1));
        At(z1) = (c2 * y1[k] - x1) * scale;
        x1 = y1[k];
        x2 = y2[k];
    }
}

template<int Order> void Filter(const VocoderFilterBank& bank, VocoderBankState& state, int band,
                                const Doubles* in, Doubles* out, int count) {
    // More than five sections at a time would not fit into the registers.
    constexpr int First = Order > 5 ? (Order + 1) / 2 : Order;
    if constexpr (First == Order) {
        FilterChain<Order>(bank, state.delays, band, in, out, count);
    } else {
        Doubles between[Tile];
        FilterChain<First>(bank, state.delays, band, in, between, count);
        FilterChain<Order - First>(bank, state.delays + First, band, between, out, count);
    }
}
constexpr decltype(&Filter<1>) filters[VocoderMaxOrder] = {Filter<1>, Filter<2>, Filter<3>, Filter<4>,
                                                           Filter<5>, Filter<6>, Filter<7>, Filter<8>,
                                                           Filter<9>, Filter<10>};

/// The level of the bands' signal: a mean square that `hold` keeps up, its root, and a follower.
void Detect(const VocoderBandPlan& plan, const VocoderFilterBank& bank, VocoderBankState& state, bool freeze,
            int band, const Doubles (*signal)[Tile], Floats* out, int count) {
    Doubles square[Parts], envelope[Parts], level[Parts];
    for (int p = 0; p < Parts; ++p) {
        square[p] = Load(state.meanSquare + band + p * DoubleLanes);
        envelope[p] = Load(state.envelope + band + p * DoubleLanes);
    }
    if (freeze) {
        for (int i = 0; i < count; ++i) out[i] = Join(envelope);
        return;
    }
    for (int i = 0; i < count; ++i) {
        for (int p = 0; p < Parts; ++p) {
            const int b = band + p * DoubleLanes;
            const Doubles power = signal[p][i] * signal[p][i] * Load(bank.power + b);
            square[p] = Max(Load(plan.hold + b) * square[p], Load(plan.rmsKeep + b) * square[p] + power);
        }
        Split(Sqrt(Join(square)), level);
        for (int p = 0; p < Parts; ++p) {
            const int b = band + p * DoubleLanes;
            const Doubles keep = level[p] > envelope[p] ? Load(plan.attack + b) : Load(plan.release + b);
            envelope[p] = level[p] + keep * (envelope[p] - level[p]);
        }
        out[i] = Join(envelope);
    }
    for (int p = 0; p < Parts; ++p) {
        At(state.meanSquare + band + p * DoubleLanes) = square[p];
        At(state.envelope + band + p * DoubleLanes) = envelope[p];
    }
}

/// The signals of one vector of bands in the scratch.
struct Slice {
    Floats *carrier, *modulator, *carrierEnvelope, *modulatorEnvelope;

    Slice(VocoderScratch& s, int band)
        : carrier(At(s.carrier, band)), modulator(At(s.modulator, band)),
          carrierEnvelope(At(s.carrierEnvelope, band)), modulatorEnvelope(At(s.modulatorEnvelope, band)) {}
    static Floats* At(float* signals, int band) { return reinterpret_cast<Floats*>(signals + band * Tile); }
};

bool UsesModulator(Mode mode) {
    return mode != Mode::Vocoder && mode != Mode::Exciting && mode != Mode::Inversion;
}
bool UsesCarrierEnvelope(Mode mode) {
    return mode != Mode::Vocoder && mode != Mode::RingModulation && mode != Mode::Inversion;
}

void Analyze(const VocoderBandPlan& plan, const VocoderBlock& block, VocoderChannelState& state,
             const Slice& slice, int band, const Doubles* carrier, const Doubles* modulator, int count) {
    Doubles signal[Parts][Tile];
    const auto filter = [&](const VocoderFilterBank& bank, VocoderBankState& state, const Doubles* in) {
        for (int p = 0; p < Parts; ++p)
            filters[bank.order - 1](bank, state, band + p * DoubleLanes, in, signal[p], count);
    };
    const auto store = [&](Floats* out) {
        for (int i = 0; i < count; ++i) {
            Doubles parts[Parts];
            for (int p = 0; p < Parts; ++p) parts[p] = signal[p][i];
            out[i] = Join(parts);
        }
    };

    filter(plan.modulator, state.modulator, modulator);
    if (UsesModulator(block.mode)) store(slice.modulator);
    Detect(plan, plan.modulator, state.modulator, block.freeze, band, signal, slice.modulatorEnvelope, count);
    if (block.gate) {
        const Floats threshold = Load(block.gateThreshold + band), ratio = Load(block.gateRatio + band);
        for (int i = 0; i < count; ++i) {
            const Floats e = slice.modulatorEnvelope[i];
            slice.modulatorEnvelope[i] =
                Max(e < threshold ? threshold - ratio * (threshold - e) : e, Floats{});
        }
    }

    filter(plan.carrier, state.carrier, carrier);
    store(slice.carrier);
    if (block.whitening || UsesCarrierEnvelope(block.mode))
        Detect(plan, plan.carrier, state.carrier, block.freeze, band, signal, slice.carrierEnvelope, count);
    if (block.whitening) {
        const Floats amount = Load(block.whiteningAmount + band), rest = 1.0f - amount;
        for (int i = 0; i < count; ++i)
            slice.carrier[i] /= Max(amount * slice.carrierEnvelope[i] + rest, Floats{} + 0.001f);
    }
}

/// Replaces the envelopes of a vector of bands by those of the bands that drive them.
void MixSources(const VocoderBandPlan& plan, const VocoderBlock& block, VocoderScratch& scratch, Slice& slice,
                int band, int count) {
    constexpr int Step = 8;
    const auto sample = [](const float* signals, int band, int i) {
        return signals[(band / FloatLanes * Tile + i) * FloatLanes + band % FloatLanes];
    };
    slice.modulatorEnvelope = Slice::At(scratch.mixedEnvelope, band);
    const auto& sources = plan.sources[band / VocoderSourceGroup];
    for (int start = 0; start < count; start += Step) {
        Floats sum[Step] = {};
        for (int s = 0; s < sources.count; ++s) {
            const int source = sources.bands[s];
            const Floats weight = Load(plan.sourceWeights[source] + band);
            for (int i = 0; i < Step; ++i)
                sum[i] += weight * sample(scratch.modulatorEnvelope, source, start + i);
        }
        for (int i = 0; i < Step; ++i) slice.modulatorEnvelope[start + i] = sum[i];
    }
    if (!UsesCarrierEnvelope(block.mode)) return;
    slice.carrierEnvelope = Slice::At(scratch.mixedCarrierEnvelope, band);
    float* mixed = reinterpret_cast<float*>(slice.carrierEnvelope);
    for (int lane = 0; lane < FloatLanes; ++lane)
        for (int i = 0; i < count; ++i)
            mixed[i * FloatLanes + lane] = sample(scratch.carrierEnvelope, plan.firstSource[band + lane], i);
}

Floats Limit(Floats v) { return Min(Max(v, Floats{}), Floats{} + 1.0f); }

/// One sample of each band's output: carrier A, modulator B, their envelopes Ec and Em, and the ratio r.
template<Mode mode> Floats Combine(Floats A, Floats B, Floats Ec, Floats Em, Floats r) {
    if constexpr (mode == Mode::Vocoder) return A * (r * Em + (1.0f - r));
    if constexpr (mode == Mode::DualVocoder) return A * Em * r + B * Ec * (1.0f - r);
    if constexpr (mode == Mode::Morph1 || mode == Mode::Morph2) {
        const Floats difference = Ec - Em + (mode == Mode::Morph2 ? 0.5f : 0.0f);
        const Floats share = Limit(Limit(4.0f * difference) + (2.0f * r - 1.0f));
        return A * share + B * (1.0f - share);
    }
    if constexpr (mode == Mode::RingModulation) return A * (4.0f * r * B + (1.0f - r));
    if constexpr (mode == Mode::Exciting) return A * (0.2f * r * Em * Ec + (1.0f - r));
    if constexpr (mode == Mode::Inversion) return A * (1.0f - r * Em);
    if constexpr (mode == Mode::DualInversion) return A * r * (1.0f - Em) + B * (1.0f - r) * (1.0f - Ec);
}

template<Mode mode> void Synthesize(const VocoderBlock& block, const Slice& slice, int band,
                                    const float* ratio, Floats* sum, int count) {
    const Floats gain = Load(block.gain + band), offset = Load(block.ratioOffset + band);
    for (int i = 0; i < count; ++i)
        sum[i] += gain * Combine<mode>(slice.carrier[i], slice.modulator[i], slice.carrierEnvelope[i],
                                       slice.modulatorEnvelope[i], Limit(offset + ratio[i]));
}

constexpr decltype(&Synthesize<Mode::Vocoder>) synthesizers[] = {
    Synthesize<Mode::Vocoder>,   Synthesize<Mode::DualVocoder>,    Synthesize<Mode::Morph1>,
    Synthesize<Mode::Morph2>,    Synthesize<Mode::RingModulation>, Synthesize<Mode::Exciting>,
    Synthesize<Mode::Inversion>, Synthesize<Mode::DualInversion>,
};

void ProcessBands(const VocoderBandPlan& plan, const VocoderBlock& block, VocoderChannelState& state,
                  VocoderScratch& scratch, const VocoderTileSignals& signals) {
    const int count = signals.count;
    Doubles carrier[Tile], modulator[Tile];
    for (int i = 0; i < count; ++i) {
        carrier[i] = Doubles{} + static_cast<double>(signals.carrier[i]);
        modulator[i] = Doubles{} + static_cast<double>(signals.modulator[i]);
    }

    Floats sum[Tile] = {};
    const auto synthesize = synthesizers[static_cast<int>(block.mode)];
    for (int band = 0; band < plan.bandCount; band += FloatLanes) {
        const Slice slice(scratch, band);
        Analyze(plan, block, state, slice, band, carrier, modulator, count);
        if (plan.ownSources) synthesize(block, slice, band, signals.ratio, sum, count);
    }
    if (!plan.ownSources) {
        for (int band = 0; band < plan.bandCount; band += FloatLanes) {
            Slice slice(scratch, band);
            MixSources(plan, block, scratch, slice, band, count);
            synthesize(block, slice, band, signals.ratio, sum, count);
        }
    }
    for (int i = 0; i < count; ++i) signals.out[i] = Sum(sum[i]);
}

} // namespace
