#include "editor/signal/signal_generator_editor.h"

#include "editor/signal/tests/signal_window.h"
#include "editor/signal/xml_elements.h"
#include "gui/controls/button.h"
#include "gui/graphs/envelope_editor.h"
#include "gui/graphs/graph_editor.h"
#include "gui/xml/loader.h"

namespace {

class SignalGeneratorEditor : public SignalWindow, public TwEventTarget {
protected:
    SignalGeneratorEditor() {
        editor = new TwSignalGeneratorEditor(&window, "SignalGenerator", generator);
        Open(editor, {460, 200});
        editor->OnNotify.Connect<&SignalGeneratorEditor::OnChanged>(this);
    }
    void OnChanged(const TwOnNotifyParams&) { ++changes; }
    template<class T = TwControl> T& Get(std::initializer_list<const char*> path) {
        return Find<T>(*editor, path);
    }
    TwButton& GetButton(int index) { return dynamic_cast<TwButton&>(*editor->GetChildren()[index]); }

    TwSignalGenerator generator;
    TwSignalGeneratorEditor* editor;
    int changes = 0;
};

TEST_F(SignalGeneratorEditor, ValuesAreHeardAtOnce) {
    const float before = generator.GetPeriod()[1000];
    Get<TwControlValue>({"Trackers", "Shape"}).SetNormalized(11 / 15.0); // a rectangle
    gui.Pump();
    EXPECT_EQ(generator.shape, 11);
    EXPECT_NE(generator.GetPeriod()[1000], before);
    EXPECT_EQ(changes, 1);
}

TEST_F(SignalGeneratorEditor, OneButtonMakesHarmonicsOfTheShape) {
    TwControl &normal = Get({"Trackers"}), &harmonics = Get({"Magnitudes"});
    EXPECT_TRUE(normal.IsShowing());
    EXPECT_TRUE(GetButton(0).IsSwitched());
    GetButton(1).Click();
    gui.Pump();
    EXPECT_EQ(generator.mode, TwSignalGenerator::Harmonics);
    EXPECT_NEAR(generator.harmonicMagnitudes[0], 1, 1e-3); // of a sine
    EXPECT_LT(generator.harmonicMagnitudes[1], 1e-3);
    EXPECT_TRUE(harmonics.IsShowing());
    EXPECT_FALSE(normal.IsShowing());
    EXPECT_TRUE(GetButton(2).IsSwitched());
    EXPECT_FALSE(GetButton(0).IsSwitched());
    EXPECT_FALSE(GetButton(1).IsEnabled());
}

TEST_F(SignalGeneratorEditor, BarsAreHarmonics) {
    GetButton(2).Click();
    gui.Pump();
    auto& graph = Get<TwGraphEditor>({"Magnitudes"});
    const TwRect plot = graph.GetPlot();
    const float before = generator.GetPeriod()[1000];
    Send(graph, TwSystemEvent::LeftDown, {plot.left + (plot.right - plot.left) * 5 / 64, plot.top});
    Send(graph, TwSystemEvent::LeftUp, {plot.left, plot.top});
    EXPECT_NEAR(generator.harmonicMagnitudes[2], 1, 0.05);
    EXPECT_NE(generator.GetPeriod()[1000], before);
    EXPECT_GE(changes, 2);
    // The grid follows the count, whoever changes it.
    generator.harmonicCount = 4;
    editor->Actualise();
    EXPECT_EQ(graph.axisX.ticks.size(), 5u);
}

TEST_F(SignalGeneratorEditor, ThePhaseIsDragged) {
    TwControl& viewer = Get({"Viewer"});
    const TwRect area = viewer.GetClientRect();
    const int width = area.right - area.left + 1;
    Send(viewer, TwSystemEvent::LeftDown, {20, 20});
    Send(viewer, TwSystemEvent::MouseMove, {20 + width / 4, 20});
    EXPECT_NEAR(generator.phase, 0.25, 0.01);
    Send(viewer, TwSystemEvent::MouseMove, {20 + width, 20});
    EXPECT_EQ(generator.phase, 1);
    Send(viewer, TwSystemEvent::LeftUp, {20, 20});
    Send(viewer, TwSystemEvent::MouseMove, {40, 20});
    EXPECT_EQ(generator.phase, 1);
    Send(viewer, TwSystemEvent::LeftDoubleClick, {20, 20});
    EXPECT_EQ(generator.phase, 0);
    for (const auto& [wheel, phase] : {std::pair(120, 0.01), {30, 0.02}, {360, 0.05}, {-120, 0.04}}) {
        Send(viewer, TwSystemEvent::Wheel, {20, 20}, wheel);
        EXPECT_NEAR(generator.phase, phase, 1e-9);
    }
}

TEST_F(SignalGeneratorEditor, WindowsOfItStayUsableBesideEachOther) {
    for (TwControl* control : Get({"Trackers"}).GetChildren())
        if (auto* const button = dynamic_cast<TwButton*>(control)) {
            button->Click();
            gui.Pump();
        }
    GetButton(2).Click();
    gui.Pump();
    Get<TwButton>({"Generator"}).Click();
    gui.Pump();
    Get<TwButton>({"ModeHarmonics", "Random"}).Click();
    gui.Pump();
    // What presets and hosts change shows in all of them.
    generator.stepCount = 5;
    generator.skew = 0.5;
    generator.envelope.points[0]->y = 0.5;
    editor->Actualise();
    EXPECT_EQ(generator.stepCount, 5);
    delete editor;
    gui.Pump();
}

TEST_F(SignalWindow, DescribedInXmlHasAGeneratorOfItsOwn) {
    AddSignalElements();
    const auto load = [&](const char* type) {
        TwXMLItem element("window");
        TwXMLItem& editor = *element.GetOrAddSubItem("signalgeneratoreditor");
        editor.SetAttribute("id", "generator");
        editor.SetAttribute("clientlayout", "1");
        editor.SetAttribute("type", TwString::Literal(type));
        LoadControlFromXml(window, element);
    };
    load("full saw");
    auto& editor = ::Find<TwSignalGeneratorEditor>(window, "generator");
    Open(&editor, {460, 200});
    EXPECT_TRUE(editor.IsShowing());
    EXPECT_EQ(Find<TwControlValue>(editor, {"Trackers", "Shape"}).GetValue()->GetDisplayText(), "Full saw");
    EXPECT_THROW(load("round"), TwException);
}

} // namespace
