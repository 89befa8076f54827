#include "dsp/equalizer/equalizer.h"

#include "values/enum.h"

#include <algorithm>
#include <cmath>

using namespace TwAudioFilters;

void TwEqualizerSettings::ResetBands() {
    for (int i = 0; i < BandCount; ++i) {
        Bands[i] = {};
        Bands[i].Enabled = i == 3;
        Bands[i].Position = BandPoint::MinPosition +
                            (BandPoint::MaxPosition - BandPoint::MinPosition) * (i + 1) / (BandCount + 1);
    }
    Bands[0].Type = LowShelf;
    Bands[BandCount - 1].Type = HighShelf;
}

void TwEqualizerSettings::StoreBands(const TwStoreContext& context) {
    if (context.saving) {
        context.item->DeleteAllSubItems();
        for (BandPoint& band : Bands) band.Store({true, context.item->AddSubItem("point")});
        return;
    }
    TwXMLItemIterator point(context.item, "point");
    for (BandPoint& band : Bands) {
        if (point.Next()) band.Store({false, point.GetItem()});
        band.Clamp();
        band.Type = std::min(band.Type, BandPoint::MaxType);
    }
}

void TwEqualizerSettings::Store(const TwStoreContext& context) {
    if (!context.saving) {
        ResetBands();
        for (BandPoint& band : Bands) band.Enabled = false;
    }
    StoreBands(context.Sub("Graph"));
    Areas.Store(context.Sub("Areas"));
    context.StoreFlag("AutoListenEnabled", AutoListenEnabled, false);

    constexpr auto KeepMissing = TwStoreContext::KeepMissing;
    if (HighPassFrequency) {
        context.StoreDouble("HighPassF", *HighPassFrequency, BandPoint::MinPosition);
        StoreEnum(context, "HighPassType", HighPassSlope, TwVocabularyOf<HighPassSlopeNames>, 0, KeepMissing);
    }
    if (LowPassFrequency) {
        context.StoreDouble("LowPassF", *LowPassFrequency, BandPoint::MaxPosition);
        StoreEnum(context, "LowPassType", LowPassSlope, TwVocabularyOf<LowPassSlopeNames>, 0, KeepMissing);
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
    TwLockGuard guard(Lock);
    sectionCount_ = 0;
    highPassActive_ = lowPassActive_ = false;
    if (SampleRate > 0.0) {
        const bool listening = AutoListenEnabled && ListenBand >= 0;
        if (!listening && !FreeListenActive) DesignSlopes();
        if (FreeListenActive) {
            Append(BandPass, 0.0, ListenFrequency, BandPoint::QFromNorm(std::clamp(ListenWidth, 0.0, 1.0)));
        } else if (GainScale > 0.0f) {
            const int first = listening ? std::min(ListenBand, BandCount - 1) : 0;
            const int last = listening ? first : BandCount - 1;
            for (int i = first; i <= last; ++i)
                if (Bands[i].Enabled) DesignBand(Bands[i], listening);
        }
    }
    Updated = true;
}

void TwEqualizerProcessor::DesignSlopes() {
    const auto slope = [](int32_t index) { return std::clamp(index, 0, SlopeCount - 1); };
    if (HighPassFrequency) {
        const double frequency = std::pow(10.0, *HighPassFrequency);
        highPassActive_ = frequency >= 21.0;
        if (highPassActive_)
            DesignHighPassCascade(highPassCascade_, frequency, SampleRate, slope(HighPassSlope));
    }
    if (LowPassFrequency) {
        const double frequency = std::pow(10.0, *LowPassFrequency);
        lowPassActive_ = frequency <= 19999.0;
        if (lowPassActive_) DesignLowPassCascade(lowPassCascade_, frequency, SampleRate, slope(LowPassSlope));
    }
}

TwEqualizerProcessor::Section& TwEqualizerProcessor::Append(FilterType type, double gain, double frequency,
                                                            double q) {
    Section& section = sections_[sectionCount_++];
    section.Design(type, gain, frequency, SampleRate, q);
    return section;
}

void TwEqualizerProcessor::DesignBand(const BandPoint& original, bool listening) {
    // Pasted bands and host parameters may hold anything.
    BandPoint band = original;
    band.Clamp();

    const bool hasGain = band.Type <= HighShelf;
    const int last = std::min(hasGain ? band.HarmonicsMaxCount : band.Order, BandPoint::MaxHarmonics);
    const double depth = std::clamp(band.HarmonicsDepth, -1.0, 1.0);
    const double fundamental = std::pow(10.0, band.Position);
    double frequency = fundamental, gain = GainScale * band.Gain, q = band.Q();

    if (listening) {
        if (hasGain || band.Type == Notch || band.Type == AllPass) {
            // What the band adds to the signal: its response less 1.
            Section& section =
                Append(band.Type, 20 * std::log10(std::pow(10.0, gain / 20) + 1), frequency, q);
            section.B0 -= 1;
            section.B1 += section.C1;
            section.B2 += section.C2;
        } else {
            for (int i = 0; i <= last; ++i) Append(band.Type, 0.0, frequency, q);
        }
        return;
    }

    for (int i = 0; i <= last; ++i) {
        if (i == 0 || band.HarmonicEnabled[i - 1]) Append(band.Type, gain, frequency, q);
        if (!hasGain) continue;

        gain *= depth;
        if (std::fabs(gain) < 0.001) break;
        const double ratio = std::exp2(band.HarmonicsSemitones / 12);
        if (band.HarmonicsLinear) {
            frequency = fundamental * std::pow(i + 2, ratio - 1);
            q += (20 - q) * 0.1;
        } else {
            frequency *= ratio;
        }
        if (!(frequency < SampleRate * 0.5)) break;
    }
}

void TwEqualizerProcessor::Process(TwEqualizerStates& states, const float* in, float* out, int count) const {
    const auto filter = [&](const Section* sections, int sectionCount, TwIIRFilter* sectionStates) {
        ProcessSections(sections, sectionCount, sectionStates, in, out, count);
        in = out;
    };
    if (Enabled && sectionCount_ > 0) filter(sections_, sectionCount_, states.Bands);
    if (highPassActive_) filter(highPassCascade_.Sections, highPassCascade_.Count, states.HighPass);
    if (lowPassActive_) filter(lowPassCascade_.Sections, lowPassCascade_.Count, states.LowPass);
    if (in != out) std::copy_n(in, count, out);
}
