#include "dsp/equalizer/band_point.h"

#include "io/file_stream.h"
#include "io/store.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double HighestQ = 20.0, QRange = 19.95;
}

BandPoint::BandPoint() { std::fill(std::begin(HarmonicEnabled), std::end(HarmonicEnabled), 1); }

double BandPoint::QFromNorm(double norm) { return HighestQ - QRange * std::pow(norm, 0.25); }
double BandPoint::NormFromQ(double q) { return std::pow((q - HighestQ) / QRange, 4.0); }

void BandPoint::Clamp() {
    Position = std::clamp(Position, MinPosition, MaxPosition);
    Gain = std::clamp(Gain, -MaxGain, MaxGain);
    QNorm = std::clamp(QNorm, 0.0, 1.0);
}

void BandPoint::Store(const TwStoreContext& context) {
    constexpr auto KeepMissing = TwStoreContext::KeepMissing, WriteAlways = TwStoreContext::WriteAlways;
    context.StoreDouble("x", Position, 0.0, KeepMissing);
    context.StoreDouble("y", Gain, 0.0, KeepMissing);
    context.StoreFlag("enabled", Enabled, true);
    double q = Q();
    context.StoreDouble("q", q, 0.0, WriteAlways, 6);
    if (!context.saving) QNorm = std::min(NormFromQ(q), 1.0);
    TwString type = GetFilterTypeName(Type);
    context.StoreText("type", type, {}, KeepMissing);
    if (!context.saving) Type = ParseFilterTypeName(type);
    context.StoreInt("Order", Order, 0);
    context.StoreDouble("Harmonics.Depth", HarmonicsDepth, 0.0);
    context.StoreInt("Harmonics.MaxCount", HarmonicsMaxCount, MaxHarmonics);
    context.StoreDouble("Harmonics.Semitones", HarmonicsSemitones, 12.0);
    context.StoreFlag("Harmonics.Linear", HarmonicsLinear, false);
    context.StoreFlag("L", FlagL, true);
    context.StoreFlag("R", FlagR, true);
    if (context.saving || context.item->GetSubItem("Harmonics"))
        context.Sub("Harmonics").StoreByteArray16(HarmonicEnabled, "Item", 0, 1);
}

void BandPoint::SaveToFile(const TwString& path) {
    TwStoreDocument document(true, DocumentName);
    Store(document);
    document.root.SaveCompressedToFile(path);
}

void BandPoint::LoadFromFile(const TwString& path) {
    TwStdFileStream file(path, TwStdFileStream::ForReading);
    TwStoreDocument document(false, DocumentName);
    document.root.LoadCompressed(file);
    BandPoint loaded = *this;
    loaded.Store(document);
    *this = loaded;
}
