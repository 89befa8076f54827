#include "plugin/equalizer_adapter.h"

#include "core/tests/print.h"
#include "dsp/equalizer/equalizer.h"
#include "plugin/parameter_table.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>

namespace {

class TestTable final : public TwParameterTable {
public:
    TestTable() : TwParameterTable(lock) {}
    TwLock lock;
    void SendAutomation(int index, double) override { sent += std::to_string(index) + " "; }
    std::string sent;
};

struct Fixture {
    Fixture() {
        equalizer->sampleRate = 48000;
        equalizer->lock = &lock;
        auto owned = std::make_unique<TwEqualizerAdapter>(*equalizer);
        adapter = owned.get();
        table.AddParameter(std::move(owned));
        table.UpdateParameterIndices();
    }
    TwLock lock;
    std::unique_ptr<TwEqualizerProcessor> equalizer = std::make_unique<TwEqualizerProcessor>();
    TestTable table;
    TwEqualizerAdapter* adapter;
};

TEST(EqualizerAdapter, ShowsEveryField) {
    Fixture f;
    EXPECT_EQ(f.table.GetParameterCount(), 42);
    const BandPoint& band = f.equalizer->bands[1];
    const struct {
        int index;
        const char16_t* name;
        double host;
        std::function<double()> field;
        double plain;
        const char16_t *text, *typed;
        double parsed;
    } cases[] = {
        {7, u"Equalizer band 2 - Enable 2", 1.0, [&] { return band.enabled; }, 1, u"On", u"On", 1.0},
        {7, u"Equalizer band 2 - Enable 2", 0.0, [&] { return band.enabled; }, 0, u"Off", u"1", 1.0},
        {8, u"Equalizer band 2 - Frequency 2", 0.5, [&] { return band.position; }, 2.801029995663981,
         u"632 Hz", u"1000 Hz", 0.5663233347786729},
        {8, u"Equalizer band 2 - Frequency 2", 1.0, [&] { return band.position; }, 4.301029995663981,
         u"20.0 kHz", u"20.0 kHz", 1.0},
        {8, u"Equalizer band 2 - Frequency 2", 1.0, [&] { return band.position; }, 4.301029995663981,
         u"20.0 kHz", u"none", 0.0},
        {9, u"Equalizer band 2 - Gain 2", 0.75, [&] { return band.gain; }, 12, u"+12.00 dB", u"-12 dB", 0.25},
        {10, u"Equalizer band 2 - Q 2", 1.0, [&] { return band.qNorm; }, 1, u"0.050000", u"0.05", 1.0},
        {11, u"Equalizer band 2 - Type 2", 0.5, [&] { return band.type; }, 4, u"High-pass (12 dB/oct)",
         u"High-pass (12 dB/oct)", 0.5},
        {11, u"Equalizer band 2 - Type 2", 1.0, [&] { return band.type; }, 8, u"Notch", u"notch", 1.0},
        {12, u"Equalizer band 2 - Harmonics 2", 0.25, [&] { return band.harmonicsDepth; }, -0.5, u"-50.0%",
         u"50", 0.75},
        {13, u"Equalizer band 2 - Harmonics semitones 2", 1.0, [&] { return band.harmonicsSemitones; }, 48,
         u"48.00", u"24.5", 0.5},
    };
    for (const auto& c : cases) {
        f.table.SetParameter(c.index, c.host);
        EXPECT_NEAR(c.field(), c.plain, 1e-12) << c.index;
        EXPECT_NEAR(f.table.GetParameter(c.index), c.host, 1e-12) << c.index;
        EXPECT_EQ(f.table.GetParameterName(c.index), c.name);
        EXPECT_EQ(f.table.GetParameterValueName(c.index), c.text);
        EXPECT_NEAR(f.table.ParseParameterValueName(c.index, c.typed).value(), c.parsed, 1e-12) << c.index;
    }
}

TEST(EqualizerAdapter, ChangesAreHeard) {
    Fixture f;
    f.table.SetParameter(0, 1.0, true);
    EXPECT_EQ(f.equalizer->GetSections().size(), 0u);
    f.table.SetParameter(2, 1.0);
    EXPECT_EQ(f.equalizer->GetSections().size(), 2u);
    f.table.DriveParameter(7, 1.0);
    f.table.DriveParameter(9, 1.0);
    EXPECT_EQ(f.equalizer->GetSections().size(), 3u);
}

} // namespace
