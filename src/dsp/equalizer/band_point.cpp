#include "dsp/equalizer/band_point.h"

#include "io/file_stream.h"
#include "io/store.h"

#include <algorithm>
#include <cmath>

namespace {
constexpr double HighestQ = 20.0, QRange = 19.95;
}

BandPoint::BandPoint() { std::fill(std::begin(harmonicEnabled), std::end(harmonicEnabled), 1); }

double BandPoint::QFromNorm(double norm) { return HighestQ - QRange * std::pow(norm, 0.25); }
double BandPoint::NormFromQ(double q) { return std::pow((q - HighestQ) / QRange, 4.0); }

void BandPoint::Clamp() {
    position = std::clamp(position, MinPosition, MaxPosition);
    gain = std::clamp(gain, -MaxGain, MaxGain);
    qNorm = std::clamp(qNorm, 0.0, 1.0);
}

void BandPoint::Store(const TwStoreContext& context) {
    constexpr auto KeepMissing = TwStoreContext::KeepMissing, WriteAlways = TwStoreContext::WriteAlways;
    context.StoreDouble("x", position, 0.0, KeepMissing);
    context.StoreDouble("y", gain, 0.0, KeepMissing);
    context.StoreFlag("enabled", enabled, true);
    double q = Q();
    context.StoreDouble("q", q, 0.0, WriteAlways, 6);
    if (!context.saving) qNorm = std::min(NormFromQ(q), 1.0);
    TwString typeName = GetFilterTypeName(type);
    context.StoreText("type", typeName, {}, KeepMissing);
    if (!context.saving) type = ParseFilterTypeName(typeName);
    context.StoreInt("Order", order, 0);
    context.StoreDouble("Harmonics.Depth", harmonicsDepth, 0.0);
    context.StoreInt("Harmonics.MaxCount", harmonicsMaxCount, MaxHarmonics);
    context.StoreDouble("Harmonics.Semitones", harmonicsSemitones, 12.0);
    context.StoreFlag("Harmonics.Linear", harmonicsLinear, false);
    context.StoreFlag("L", flagL, true);
    context.StoreFlag("R", flagR, true);
    if (const auto harmonics = context.FindSub("Harmonics"))
        harmonics->StoreByteArray16(harmonicEnabled, "Item", 0, 1);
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
