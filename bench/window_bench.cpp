// What a window full of controls costs, on a screen in memory. An argument names a PNG file that shows it.

#include "gui/controls/button.h"
#include "gui/controls/check_box.h"
#include "gui/core/grid_layout.h"
#include "gui/core/panels.h"
#include "gui/core/window.h"
#include "gui/pictures/built_in_style.h"
#include "gui/style/textured_style.h"
#include "gui/system/memory_display.h"
#include "io/file_stream.h"
#include "io/memory_stream.h"
#include "io/xml.h"
#include "timing.h"

#include <cstdio>

namespace {

template<class Call> void Measure(const char* what, int times, const Call& call) {
    call();
    std::vector<double> took; // the median: others use the processor, too
    for (int i = 0; i < times; ++i) took.push_back(1e3 * MeasureSeconds(1, call));
    std::ranges::nth_element(took, took.begin() + times / 2);
    std::printf("%-40s %8.3f ms\n", what, took[times / 2]);
}

class Knob final : public TwControl {
public:
    explicit Knob(TwControl* parent) : TwControl(parent) {
        SetControlType(TwControlType::Knob);
        SetDefaultSize();
    }
    void Turn() {
        value_ = value_ < 0.9 ? value_ + 0.1 : 0;
        Invalidate();
    }

private:
    void Paint(TwDrawer& drawer) override {
        GetStyle().DrawDial(*this, drawer, value_);
        TwRect line = GetContentRect();
        line.bottom = (line.top + line.bottom) / 2;
        const auto write = [&](TwStdFont font, const TwString& text) {
            drawer.AlignedTextOut(drawer.GetStdFont(font), line, text,
                                  TwTextCenter | TwTextMiddle | TwTextSingleLine,
                                  drawer.GetStdColor(TwStdColor::Text), TwColorOp::Alphablend);
        };
        write(TwStdFont::Bold, "Volume");
        line = {line.left, line.bottom, line.right, GetContentRect().bottom};
        write(TwStdFont::Normal, "-12.5 dB");
    }

    double value_ = 0.3;
};

/// Eight panels with 25 controls each.
struct Window : TwWindow {
    Window(Gui& gui, TwStyle& style) : TwWindow(gui, style, {}) {
        minimalClientSize = {824, 0};
        auto* const panels = new TwLayoutGrid(this, 2);
        panels->verticalFill = true;
        for (int i = 0; i < 8; ++i) {
            auto* const panel = new TwPanel(this);
            panel->SetCaption("Modulator", TwCaptionType::Small);
            panels->AppendControl(panel);
            auto* const grid = new TwLayoutGrid(panel, 5);
            grid->verticalFill = true;
            for (int j = 0; j < 25; ++j) {
                if (j < 15)
                    grid->AppendControl(knobs.emplace_back(new Knob(panel)));
                else if (j < 20)
                    grid->AppendControl(
                        new TwButton(panel, {}, TwContentData::FromText("Reset", TwTextMiddle)));
                else
                    grid->AppendControl(
                        new TwCheckBox(panel, {}, TwContentData::FromText("Mono", TwTextMiddle)));
            }
        }
    }
    std::vector<Knob*> knobs;
};

} // namespace

int main(int count, char** arguments) {
    TwTexturedStyle style;
    TwMemoryStream definition(GetBuiltInStyle().data(), int(GetBuiltInStyle().size()));
    style.LoadDefinitionFromStream(definition);
    TwMemoryDisplay display;
    Gui gui([&] { return display.Connect(); });
    gui.Connect();

    for (const char* scale : {"1", "2"}) {
        TwXMLItem settings;
        settings.SetAttribute("ResizeX", TwString::Literal(scale));
        settings.SetAttribute("ResizeY", TwString::Literal(scale));
        style.TwBaseStyle::LoadSettings(settings); // nothing from files
        style.LoadDefinition();
        Window window(gui, style);
        window.Arrange();
        std::printf("\n%d x %d pixels, %zu knobs\n", window.GetSize().x, window.GetSize().y,
                    window.knobs.size());
        window.OpenInside(1);
        gui.Pump();
        Measure("everything is painted", 200, [&] {
            window.Invalidate();
            gui.Pump();
        });
        Measure("one knob has changed", 2000, [&] {
            window.knobs[40]->Turn();
            gui.Pump();
        });
        Measure("nothing to do", 2000, [&] { gui.Pump(); });
        Measure("everything is arranged and painted", 100, [&] {
            window.Relayout();
            gui.Pump();
        });
        Measure("building, opening and closing", 20, [&] {
            Window other(gui, style);
            other.OpenInside(1);
            gui.Pump();
        });
        if (count > 1 && scale[0] == '1') {
            TwStdFileStream file(TwString::FromUtf8(arguments[1]),
                                 TwStdFileStream::ForWriting | TwStdFileStream::Create);
            window.TakePicture().SavePNG(file);
        }
    }
}
