#include "editor/signal/harmonics_window.h"

#include "editor/signal/tests/signal_window.h"
#include "gui/controls/button.h"
#include "gui/edit/edit.h"
#include "gui/graphs/graph_editor.h"

#include <cmath>

namespace {

class HarmonicsGenerator : public SignalWindow {
protected:
    HarmonicsGenerator() {
        gui.Connect();
        window.OpenInside(1);
    }
    /// Low and then high.
    void LoadSample() {
        constexpr int Length = 200000;
        TwAudioSample sample;
        sample.Create(1, 44100, Length, true);
        for (int i = 0; i < Length; ++i)
            sample.GetChannel(0)[i] = float(std::sin(i * (i < Length / 2 ? 0.03 : 0.06)) * 0.5);
        generator.SetSample(std::move(sample));
    }
    void Open() {
        editor = std::make_unique<TwSignalGeneratorEditorHarmonicsGenerator>(window, generator,
                                                                             TwValueControlKind::Tracker);
        editor->ShowWindow();
        gui.Pump();
    }

    TwSignalGenerator generator;
    std::unique_ptr<TwSignalGeneratorEditorHarmonicsGenerator> editor;
};

TEST_F(HarmonicsGenerator, EverySettingMakesNewHarmonics) {
    Open();
    const auto getLevels = [&] {
        return std::vector(std::begin(generator.harmonicMagnitudes), std::end(generator.harmonicMagnitudes));
    };
    std::vector<float> before = getLevels();
    const uint64_t seed = generator.seed;
    Find<TwButton>(*editor, {"NewSeed"}).Click();
    gui.Pump();
    EXPECT_NE(generator.seed, seed);
    EXPECT_NE(getLevels(), before);
    editor->Actualise();
    EXPECT_EQ(Find<TwEdit>(*editor, {"Log"}).GetText(), "Sample not loaded or too short.");
    for (const char* name : {"Slope", "Fullness", "Noise", "Sharpen"}) {
        before = getLevels();
        Find<TwControlValue>(*editor, {name}).SetNormalized(0.9);
        gui.Pump();
        EXPECT_NE(getLevels(), before) << name;
    }
}

TEST_F(HarmonicsGenerator, ThePlaceInTheSampleIsDragged) {
    LoadSample();
    Open();
    auto& log = Find<TwEdit>(*editor, {"Log"});
    const TwString low = log.GetText();
    auto& graph = Find<TwGraphEditor>(*editor, {"Sample"});
    const TwRect plot = graph.GetPlot();
    const TwVector2DT<int> origin = graph.GetWindowOrigin();
    for (const auto& [type, share] : {std::pair(TwSystemEvent::LeftDown, generator.samplePosition),
                                      {TwSystemEvent::MouseMove, 0.7},
                                      {TwSystemEvent::LeftUp, 0.7}}) {
        TwSystemEvent event;
        event.type = type;
        event.state = type == TwSystemEvent::LeftUp ? 0 : TwSystemEvent::LeftButton;
        event.x = origin.x + plot.left + int((plot.right - plot.left) * share);
        event.y = origin.y + (plot.top + plot.bottom) / 2;
        graph.DispatchSystemEvent(event);
        gui.Pump();
    }
    EXPECT_NEAR(generator.samplePosition, 0.7, 0.02);
    editor->Actualise();
    EXPECT_NE(log.GetText(), low);
}

} // namespace
