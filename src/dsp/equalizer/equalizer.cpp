#include "dsp/equalizer/equalizer.h"

#include "values/enum.h"

#include <algorithm>
#include <cmath>

using namespace TwAudioFilters;

void TwEqualizerSettings::ResetBands() {
    for (int i = 0; i < BandCount; ++i) {
        bands[i] = {};
        bands[i].enabled = i == 3;
        bands[i].position = BandPoint::MinPosition +
                            (BandPoint::MaxPosition - BandPoint::MinPosition) * (i + 1) / (BandCount + 1);
    }
    bands[0].type = LowShelf;
    bands[BandCount - 1].type = HighShelf;
}

void TwEqualizerSettings::StoreBands(const TwStoreContext& context) {
    if (context.saving) {
        context.item->DeleteAllSubItems();
        for (BandPoint& band : bands) band.Store({true, context.item->AddSubItem("point")});
        return;
    }
    TwXMLItemIterator point(context.item, "point");
    for (BandPoint& band : bands) {
        if (point.Next()) band.Store({false, point.GetItem()});
        band.Clamp();
        band.type = std::min(band.type, BandPoint::MaxType);
    }
}

void TwEqualizerSettings::Store(const TwStoreContext& context) {
    if (!context.saving) {
        ResetBands();
        for (BandPoint& band : bands) band.enabled = false;
    }
    StoreBands(context.Sub("Graph"));
    areas.Store(context.Sub("Areas"));
    context.StoreFlag("AutoListenEnabled", autoListenEnabled, false);

    constexpr auto KeepMissing = TwStoreContext::KeepMissing;
    if (highPassFrequency) {
        context.StoreDouble("HighPassF", *highPassFrequency, BandPoint::MinPosition);
        StoreEnum(context, "HighPassType", highPassSlope, TwVocabularyOf<HighPassSlopeNames>, 0, KeepMissing);
    }
    if (lowPassFrequency) {
        context.StoreDouble("LowPassF", *lowPassFrequency, BandPoint::MaxPosition);
        StoreEnum(context, "LowPassType", lowPassSlope, TwVocabularyOf<LowPassSlopeNames>, 0, KeepMissing);
    }
}

TwEqualizerProcessor& TwEqualizerProcessor::operator=(const TwEqualizerProcessor& source) {
    TwEqualizerSettings::operator=(source);
    Update();
    return *this;
}

void TwEqualizerProcessor::Store(const TwStoreContext& context) {
    TwEqualizerSettings::Store(context);
    if (!context.saving) Update();
}

void TwEqualizerProcessor::Update() {
    TwLockGuard guard(lock);
    filters_.count = highPass_.count = lowPass_.count = 0;
    if (sampleRate > 0.0) {
        const bool listening = autoListenEnabled && listenBand >= 0;
        if (!listening && !freeListenActive) DesignSlopes();
        if (freeListenActive) {
            Append(BandPass, 0.0, listenFrequency, BandPoint::QFromNorm(std::clamp(listenWidth, 0.0, 1.0)));
        } else if (gainScale > 0.0f) {
            const int first = listening ? std::min(listenBand, BandCount - 1) : 0;
            const int last = listening ? first : BandCount - 1;
            for (int i = first; i <= last; ++i)
                if (bands[i].enabled) DesignBand(bands[i], listening);
        }
    }
    updated = true;
}

void TwEqualizerProcessor::DesignSlopes() {
    const auto slope = [](int32_t index) { return std::clamp(index, 0, SlopeCount - 1); };
    if (highPassFrequency) {
        const double frequency = std::pow(10.0, *highPassFrequency);
        if (frequency >= 21.0) DesignHighPassCascade(highPass_, frequency, sampleRate, slope(highPassSlope));
    }
    if (lowPassFrequency) {
        const double frequency = std::pow(10.0, *lowPassFrequency);
        if (frequency <= 19999.0) DesignLowPassCascade(lowPass_, frequency, sampleRate, slope(lowPassSlope));
    }
}

TwEqualizerProcessor::Section& TwEqualizerProcessor::Append(FilterType type, double gain, double frequency,
                                                            double q) {
    Section& section = filters_.sections[filters_.count++];
    section.Design(type, gain, frequency, sampleRate, q);
    return section;
}

void TwEqualizerProcessor::DesignBand(const BandPoint& original, bool listening) {
    // Pasted bands and host parameters may hold anything.
    BandPoint band = original;
    band.Clamp();

    const bool hasGain = band.type <= HighShelf;
    const int last = std::min(hasGain ? band.harmonicsMaxCount : band.order, BandPoint::MaxHarmonics);
    const double depth = std::clamp(band.harmonicsDepth, -1.0, 1.0);
    const double fundamental = std::pow(10.0, band.position);
    double frequency = fundamental, gain = gainScale * band.gain, q = band.Q();

    if (listening) {
        if (hasGain || band.type == Notch || band.type == AllPass) {
            // What the band adds to the signal: its response less 1.
            Section& section =
                Append(band.type, 20 * std::log10(std::pow(10.0, gain / 20) + 1), frequency, q);
            section.b0 -= 1;
            section.b1 += section.c1;
            section.b2 += section.c2;
        } else {
            for (int i = 0; i <= last; ++i) Append(band.type, 0.0, frequency, q);
        }
        return;
    }

    for (int i = 0; i <= last; ++i) {
        if (i == 0 || band.harmonicEnabled[i - 1]) Append(band.type, gain, frequency, q);
        if (!hasGain) continue;

        gain *= depth;
        if (std::fabs(gain) < 0.001) break;
        const double ratio = std::exp2(band.harmonicsSemitones / 12);
        if (band.harmonicsLinear) {
            frequency = fundamental * std::pow(i + 2, ratio - 1);
            q += (20 - q) * 0.1;
        } else {
            frequency *= ratio;
        }
        if (!(frequency < sampleRate * 0.5)) break;
    }
}

void TwEqualizerProcessor::Process(TwEqualizerStates& states, const float* in, float* out, int count) const {
    if (in != out) std::copy_n(in, count, out);
    if (enabled) ProcessBiquadCascade(filters_, states.bands, out, out, count);
    ProcessBiquadCascade(highPass_, states.highPass, out, out, count);
    ProcessBiquadCascade(lowPass_, states.lowPass, out, out, count);
}
