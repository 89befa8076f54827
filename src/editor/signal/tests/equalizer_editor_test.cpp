#include "editor/signal/equalizer_editor.h"

#include "editor/signal/equalizer_band_window.h"
#include "editor/signal/tests/signal_window.h"
#include "gui/controls/button.h"

#include <set>

namespace {

using Event = TwSystemEvent;

class EqualizerEditor : public SignalWindow, public TwEventTarget {
protected:
    EqualizerEditor() {
        equalizer.SampleRate = 44100;
        equalizer.Update();
        editor = new TwEqualizerEditor(&window, equalizer);
        Open(editor, {600, 400});
        editor->OnNotify.Connect<&EqualizerEditor::OnChanged>(this);
        editor->onBandEdited = [this](int band) { edited.insert(band); };
    }
    void OnChanged(const TwOnNotifyParams&) { ++changes; }
    TwVector2DT<int> GetPoint(double position, double gain) {
        const TwPlotTransform transform = editor->GetTransform();
        return {transform.x.ToNearest(position), transform.y.ToNearest(gain)};
    }
    void Mouse(Event::Type type, TwVector2DT<int> point, uint8_t state = 0, int wheel = 0) {
        Event event;
        event.type = type;
        event.x = editor->GetWindowOrigin().x + point.x;
        event.y = editor->GetWindowOrigin().y + point.y;
        event.state = state;
        event.wheel = wheel;
        display.Send(event);
        gui.Pump();
    }
    TwVector2DT<int> GetBand(int band) {
        return GetPoint(equalizer.Bands[band].Position, equalizer.Bands[band].Gain);
    }

    TwEqualizerProcessor equalizer;
    TwEqualizerEditor* editor;
    int changes = 0;
    std::set<int> edited;
};

TEST_F(EqualizerEditor, BandsAreDraggedAndHeard) {
    ASSERT_TRUE(equalizer.Bands[3].Enabled);
    const int sections = int(equalizer.GetSections().size());
    Mouse(Event::LeftDown, GetBand(3), Event::LeftButton);
    EXPECT_EQ(equalizer.ListenBand, 3);
    Mouse(Event::MouseMove, GetPoint(2.5, 12), Event::LeftButton);
    EXPECT_NEAR(equalizer.Bands[3].Position, 2.5, 0.01);
    EXPECT_NEAR(equalizer.Bands[3].Gain, 12, 0.2);
    Mouse(Event::MouseMove, GetPoint(3, 6), Event::LeftButton | Event::Shift);
    EXPECT_NEAR(equalizer.Bands[3].Position, 2.5, 0.01);
    Mouse(Event::MouseMove, GetPoint(9, 90), Event::LeftButton); // far outside
    EXPECT_EQ(equalizer.Bands[3].Gain, BandPoint::MaxGain);
    Mouse(Event::LeftUp, GetBand(3));
    EXPECT_EQ(equalizer.ListenBand, -1);
    EXPECT_GE(int(equalizer.GetSections().size()), std::max(sections, 1));
    EXPECT_GE(changes, 4);
    EXPECT_EQ(edited, std::set{3});
}

TEST_F(EqualizerEditor, DoubleClicksSwitchBandsAndPlaceThem) {
    Mouse(Event::LeftDoubleClick, GetBand(3));
    EXPECT_FALSE(equalizer.Bands[3].Enabled);
    for (BandPoint& band : equalizer.Bands) band.Enabled = true;
    equalizer.Bands[5].Enabled = false;
    equalizer.Bands[5].Type = TwAudioFilters::Notch;
    Mouse(Event::LeftDoubleClick, GetPoint(2.2, -15));
    EXPECT_TRUE(equalizer.Bands[5].Enabled);
    EXPECT_EQ(equalizer.Bands[5].Type, TwAudioFilters::Peak);
    EXPECT_NEAR(equalizer.Bands[5].Gain, -15, 0.2);
    Mouse(Event::LeftUp, GetBand(5));
    Mouse(Event::LeftDoubleClick, GetPoint(2.2, 15)); // there is none left
    EXPECT_NEAR(equalizer.Bands[5].Gain, -15, 0.2);
}

TEST_F(EqualizerEditor, HandlesAndWheelChangeTheWidth) {
    BandPoint& band = equalizer.Bands[3];
    const double initial = band.QNorm;
    Mouse(Event::Wheel, GetBand(3), 0, -120);
    EXPECT_NEAR(band.QNorm, initial - 0.025, 1e-9);
    TwVector2DT<int> handle = GetBand(3);
    handle.x += 30;
    Mouse(Event::LeftDown, handle, Event::LeftButton);
    handle.x -= 20;
    Mouse(Event::MouseMove, handle, Event::LeftButton);
    EXPECT_NEAR(band.QNorm, initial - 0.125, 1e-9);
    Mouse(Event::LeftUp, handle);
    handle = GetBand(3);
    handle.x += 30;
    Mouse(Event::RightDown, handle, Event::RightButton);
    Mouse(Event::RightUp, handle);
    EXPECT_EQ(band.QNorm, initial);
    band.Type = TwAudioFilters::LowPass6;
    Mouse(Event::Wheel, GetBand(3), 0, -120);
    EXPECT_EQ(band.QNorm, initial);
}

TEST_F(EqualizerEditor, ABandHasItsWindow) {
    TwEqualizerBandWindow settings(*editor, equalizer, 3);
    settings.ShowWindow();
    gui.Pump();
    BandPoint& band = equalizer.Bands[3];
    EXPECT_FALSE(Find(settings, {"Order"}).IsEnabled());
    TwControl& types = Find(settings, {"bandtype"});
    dynamic_cast<TwButton&>(*Find(types, {"5"}).GetChildren()[0]).Click();
    gui.Pump();
    EXPECT_EQ(band.Type, TwAudioFilters::LowPass6);
    EXPECT_EQ(edited, std::set{3});
    settings.Actualise();
    EXPECT_TRUE(Find(settings, {"Order"}).IsEnabled());
    EXPECT_FALSE(Find(settings, {"settings", "Gain"}).IsEnabled());
    Find<TwControlValue>(settings, {"freq"}).SetNormalized(0.5);
    gui.Pump();
    EXPECT_NEAR(band.Position, (BandPoint::MinPosition + BandPoint::MaxPosition) / 2, 1e-9);
    Mouse(Event::LeftDown, GetBand(3)); // none of this harms the editor
}

} // namespace
