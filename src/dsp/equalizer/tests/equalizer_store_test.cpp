#include "core/exception.h"
#include "dsp/equalizer/equalizer.h"
#include "io/memory_stream.h"
#include "io/store.h"
#include "io/tests/content.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <memory>
#include <string>

using namespace TwAudioFilters;

namespace {

std::string Write(const TwXMLItem& item) {
    std::string text = ::Write(item, true);
    std::erase(text, '\n');
    return text.substr(text.find("?>") + 2);
}

template<class T> std::string Save(T& object) {
    TwStoreDocument document(true, "Eq");
    object.Store(document);
    return Write(document.root);
}

template<class T> void Load(T& object, const std::string& text) {
    TwMemoryStream stream;
    stream.Write(reinterpret_cast<const uint8_t*>(text.data()), static_cast<int>(text.size()));
    stream.Seek(0, TwStream::FromStart);
    TwStoreDocument document(false, "Eq");
    document.root.Parse(stream);
    object.Store(document);
}

// Documents that exist. Whatever changes here, they must go on loading.
const char DefaultDocument[] =
    R"(<Eq><Graph>)"
    R"(<point enabled="0" q="0.707107" type="LowShelf" x="1.72960142424" y="0"><Harmonics/></point>)"
    R"(<point enabled="0" q="0.707107" type="Peak" x="2.15817285281" y="0"><Harmonics/></point>)"
    R"(<point enabled="0" q="0.707107" type="Peak" x="2.58674428138" y="0"><Harmonics/></point>)"
    R"(<point q="0.707107" type="Peak" x="3.01531570995" y="0"><Harmonics/></point>)"
    R"(<point enabled="0" q="0.707107" type="Peak" x="3.44388713852" y="0"><Harmonics/></point>)"
    R"(<point enabled="0" q="0.707107" type="HighShelf" x="3.87245856709" y="0"><Harmonics/></point>)"
    R"(</Graph><Areas MaximizeRows="1"/></Eq>)";
const char FullDocument[] =
    R"(<Eq AutoListenEnabled="1"><Graph>)"
    R"(<point Harmonics.Depth="-0.5" Harmonics.Linear="1" Harmonics.MaxCount="3" Harmonics.Semitones="7" )"
    R"(L="0" Order="2" q="10.000000" R="0" type="Notch" x="2" y="-12.5"><Harmonics Item0="0" Item15="0"/>)"
    R"(</point></Graph><Areas Alpha="0.25" FromTop="1" InvertRows="1" RowHeight="30">)"
    R"(<Item Color="FF000080" Enabled="2" Height="2" Name="Voice" Row="1"><Min value="2.5"/><Max value="3.5"/>)"
    R"(</Item></Areas></Eq>)";

TEST(EqualizerStore, WritesOnlyWhatDiffers) {
    TwEqualizerProcessor equalizer;
    EXPECT_EQ(Save(equalizer), DefaultDocument);
    Load(equalizer, FullDocument);
    Load(equalizer, DefaultDocument);
    EXPECT_EQ(Save(equalizer), DefaultDocument);

    // A document that is written twice holds everything once.
    TwStoreDocument document(true, "Eq");
    Load(equalizer, FullDocument);
    equalizer.Store(document);
    const std::string once = Write(document.root);
    equalizer.Store(document);
    EXPECT_EQ(Write(document.root), once);
}

TEST(EqualizerStore, ReadsEveryField) {
    TwEqualizerProcessor equalizer;
    equalizer.SampleRate = 48000;
    Load(equalizer, FullDocument);
    const BandPoint& band = equalizer.Bands[0];
    EXPECT_EQ(band.Position, 2);
    EXPECT_EQ(band.Gain, -12.5);
    EXPECT_TRUE(band.Enabled);
    EXPECT_NEAR(band.Q(), 10, 1e-9);
    EXPECT_EQ(band.Type, Notch);
    EXPECT_EQ(band.Order, 2);
    EXPECT_EQ(band.HarmonicsDepth, -0.5);
    EXPECT_EQ(band.HarmonicsMaxCount, 3);
    EXPECT_EQ(band.HarmonicsSemitones, 7);
    EXPECT_TRUE(band.HarmonicsLinear);
    EXPECT_FALSE(band.FlagL || band.FlagR);
    EXPECT_EQ(std::count(band.HarmonicEnabled, band.HarmonicEnabled + 16, 0), 2);
    EXPECT_TRUE(equalizer.AutoListenEnabled);
    ASSERT_EQ(equalizer.Areas.areas.Count(), 1);
    EXPECT_EQ(equalizer.Areas.areas[0]->maximum, 3.5);
    // Bands without a point are as new, and off.
    EXPECT_FALSE(equalizer.Bands[3].Enabled);
    EXPECT_EQ(equalizer.Bands[5].Type, HighShelf);
    EXPECT_EQ(equalizer.GetSections().size(), 2u); // it sounds at once; the first harmonic is off

    const std::string again = Save(equalizer);
    const std::string text = FullDocument;
    const size_t point = text.find("</point>"), areas = text.find("<Areas");
    EXPECT_EQ(again.substr(0, point), text.substr(0, point));
    EXPECT_EQ(again.substr(again.find("<Areas")), text.substr(areas));
}

TEST(EqualizerStore, TakesWhatOthersWrote) {
    const auto load = [](const std::string& points) {
        auto equalizer = std::make_unique<TwEqualizerProcessor>();
        Load(*equalizer, "<Eq><Graph>" + points + "</Graph></Eq>");
        return equalizer;
    };
    auto equalizer =
        load(R"(<point x="9" y="99" type="allpass" q="25"/><other/><POINT x="-9" y="-99" type="?" )"
             R"(q="abc" Order="-"/>)");
    EXPECT_EQ(equalizer->Bands[0].Position, BandPoint::MaxPosition);
    EXPECT_EQ(equalizer->Bands[0].Gain, 24);
    EXPECT_EQ(equalizer->Bands[0].Type, Notch);
    EXPECT_NEAR(equalizer->Bands[0].Q(), 15, 1e-9);
    EXPECT_EQ(equalizer->Bands[1].Position, BandPoint::MinPosition);
    EXPECT_EQ(equalizer->Bands[1].Gain, -24);
    EXPECT_EQ(equalizer->Bands[1].Type, Peak);
    EXPECT_NEAR(equalizer->Bands[1].Q(), 0.05, 1e-9);
    EXPECT_FALSE(equalizer->Bands[2].Enabled);

    std::string seven;
    for (int i = 1; i <= 7; ++i) seven += "<point y=\"" + std::to_string(i) + "\"/>";
    EXPECT_EQ(load(seven)->Bands[5].Gain, 6);

    // Each switch was an item of its own once.
    equalizer = load(R"(<point><Harmonics Item3="1" Item4="0"><item3 value="0"/></Harmonics></point>)");
    EXPECT_EQ(equalizer->Bands[0].HarmonicEnabled[3], 0);
    EXPECT_EQ(equalizer->Bands[0].HarmonicEnabled[4], 0);
    EXPECT_EQ(equalizer->Bands[0].HarmonicEnabled[5], 1);

    // An empty document.
    TwEqualizerProcessor edited;
    edited.Bands[2].Gain = 5;
    Load(edited, "<Eq/>");
    for (const BandPoint& band : edited.Bands) EXPECT_FALSE(band.Enabled || band.Gain != 0);
    EXPECT_FALSE(edited.Areas.maximizeRows);
}

TEST(EqualizerStore, KeepsSlopesThatAnOwnerOffers) {
    const char document[] = R"(<Eq HighPassF="2" HighPassType="hp 48" LowPassType="LP 6"/>)";
    TwEqualizerProcessor equalizer;
    Load(equalizer, document);
    EXPECT_FALSE(equalizer.HighPassFrequency || equalizer.LowPassFrequency);
    equalizer.HighPassFrequency = equalizer.LowPassFrequency = 3.0;
    Load(equalizer, document);
    EXPECT_EQ(equalizer.HighPassFrequency, 2.0);
    EXPECT_EQ(equalizer.HighPassSlope, 4);
    EXPECT_EQ(equalizer.LowPassFrequency, BandPoint::MaxPosition);
    EXPECT_EQ(equalizer.LowPassSlope, 0);
    EXPECT_EQ(Save(equalizer).find(R"(<Eq HighPassF="2" HighPassType="HP 48" LowPassType="LP 6">)"), 0u);
}

TEST(BandPointStore, PastesWhatItCopied) {
    BandPoint band;
    band.Gain = 3;
    EXPECT_EQ(Save(band), R"(<Eq q="0.707107" type="Peak" x="3" y="3"><Harmonics/></Eq>)");
    Load(band, R"(<Other type="AllPass" y="30" q="2"/>)");
    EXPECT_EQ(band.Type, AllPass); // limits are the equalizer's
    EXPECT_EQ(band.Gain, 30);
    band.Enabled = false;
    band.HarmonicEnabled[1] = 0;
    band.HarmonicsDepth = 0.5;
    Load(band, "<EqBand/>");
    EXPECT_EQ(band.Gain, 30);
    EXPECT_EQ(band.HarmonicEnabled[1], 0);
    EXPECT_TRUE(band.Enabled);
    EXPECT_EQ(band.HarmonicsDepth, 0);
    EXPECT_EQ(band.QNorm, 1);
}

TEST(BandPointStore, FilesReadBack) {
    const std::string path = testing::TempDir() + "band_point_test.tweqb";
    const auto text = [](BandPoint& band) { return Save(band); };
    BandPoint band, loaded;
    Load(band, R"(<EqBand enabled="0" type="Notch" x="2" y="5"><Harmonics Item3="0"/></EqBand>)");
    band.SaveToFile(TwString::FromUtf8(path));
    loaded.LoadFromFile(TwString::FromUtf8(path));
    EXPECT_EQ(text(loaded), text(band));

    for (const char* content :
         {"", "no markup", R"(<EqBand y="7"><Harmonics><Item0/></Harmonics></EqBand>)"}) {
        std::ofstream(path, std::ios::binary) << content;
        EXPECT_THROW(loaded.LoadFromFile(TwString::FromUtf8(path)), TwException) << content;
        EXPECT_EQ(text(loaded), text(band)) << content;
    }
    std::ofstream(path, std::ios::binary) << R"(<EqBand y="7"/>)";
    loaded.LoadFromFile(TwString::FromUtf8(path));
    EXPECT_EQ(loaded.Gain, 7);
    std::filesystem::remove(path);
    EXPECT_THROW(loaded.LoadFromFile(TwString::FromUtf8(path)), TwException);
}

} // namespace
