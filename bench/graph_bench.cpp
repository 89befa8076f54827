// What meters, curves and waveforms cost while they move, on a screen in memory. An argument names a PNG file
// that shows them.

#include "dsp/audiofile/audio_sample.h"
#include "gui/core/grid_layout.h"
#include "gui/graphs/audio_image_graph.h"
#include "gui/graphs/bar_graph.h"
#include "gui/graphs/envelope_editor.h"
#include "gui/graphs/peak_meter.h"
#include "gui/pictures/built_in_style.h"
#include "gui/style/textured_style.h"
#include "gui/system/memory_display.h"
#include "io/file_stream.h"
#include "io/memory_stream.h"
#include "timing.h"
#include "values/units.h"

#include <cmath>
#include <cstdio>

namespace {

template<class Call> void Measure(const char* what, int times, const Call& call) {
    std::vector<double> took; // the median: others use the processor, too
    for (int i = 0; i < times; ++i) took.push_back(1e3 * MeasureSeconds(1, [&] { call(i); }));
    std::ranges::sort(took);
    std::printf("%-40s %8.4f ms, at most %8.4f\n", what, took[times / 2], took.back());
}

std::shared_ptr<TwAudioSample> MakeSound(int seconds) {
    auto sound = std::make_shared<TwAudioSample>();
    sound->SetSize(2, seconds * 44100);
    uint32_t noise = 1;
    for (int channel = 0; channel < 2; ++channel)
        for (int i = 0; i < sound->GetLength(); ++i) {
            noise = noise * 214013 + 2531011;
            sound->GetChannel(channel)[i] =
                float(int16_t(noise >> 16)) / 40000 * (1 + i / 44100 * (channel + 3) % 17) / 17;
        }
    return sound;
}

TwEnvelope MakeCurve(int points) {
    TwEnvelope curve;
    for (int i = 0; i < points; ++i) {
        TwEnvelopePoint& point = *curve.points.Append(std::make_unique<TwEnvelopePoint>());
        point.x = double(i) / (points - 1);
        point.y = 0.5 + 0.4 * std::sin(i * 0.3);
        point.smoothLeft = 0.3;
    }
    return curve;
}

} // namespace

int main(int argc, char** argv) {
    TwTexturedStyle style;
    TwMemoryStream definition(GetBuiltInStyle().data(), int(GetBuiltInStyle().size()));
    style.LoadDefinitionFromStream(definition);
    style.LoadDefinition();
    TwMemoryDisplay display;
    Gui gui([&] { return display.Connect(); });
    TwWindow window(gui, style, {});
    window.minimalClientSize = {1100, 700};
    auto* const grid = new TwLayoutGrid(&window, 2);
    grid->verticalFill = true;

    float gains[32];
    const int count = 32;
    for (int i = 0; i < count; ++i) gains[i] = float(1 + 0.5 * std::sin(i * 0.4));
    TwBarGraph bars;
    bars.Link(gains, count);
    bars.values = {0, 2};
    bars.baseValue = 1;
    auto* const equalizer = new TwGraphEditor(&window, "Bars");
    equalizer->AddGraph(bars);
    equalizer->axisY = TwAxis::Volume(12);
    grid->AppendControl(equalizer);

    LevelMeter levels[2];
    auto* const meters = new TwMeterPanel(&window, "Meters");
    meters->AddAxis(TwAxis::Volume(0));
    for (LevelMeter& meter : levels) {
        meter.Prepare(48000);
        meters->AddMeter(&meter == levels ? "Car" : "Mod", meter);
    }
    meters->SetChannels(2);
    grid->AppendControl(meters);

    const TwEnvelope curve = MakeCurve(200);
    auto* const editor = new TwEnvelopeEditorControl(&window, "Curve", &curve);
    grid->AppendControl(editor);

    TwAudioImageGraph waveform;
    auto* const viewer = new TwGraphEditor(&window, "Waveform");
    viewer->AddGraph(waveform);
    grid->AppendControl(viewer);

    gui.Connect();
    window.OpenInside(1);
    gui.Pump();

    Measure("a tick of four moving meters", 1000, [&](int i) {
        for (int channel = 0; channel < 2; ++channel)
            for (LevelMeter& meter : levels)
                meter.AddPeak(channel, 0.6 + 0.35 * std::sin(i * 0.3 + channel), 2400);
        display.time += 50;
        gui.Pump();
    });

    const TwGraphEditor& plot = editor->GetGraphEditor();
    const TwPlotTransform pixels = plot.GetTransform();
    const TwVector2DT<int> origin = plot.GetWindowOrigin();
    const TwEnvelopePoint& point = *editor->GetEnvelope().points[100];
    const int x = origin.x + pixels.x.ToNearest(point.x), y = origin.y + pixels.y.ToNearest(point.y);
    display.Send({TwSystemEvent::LeftDown, x, y, TwSystemEvent::LeftButton});
    gui.Pump();
    Measure("dragging one of 200 points, painted", 200, [&](int i) {
        display.Send({TwSystemEvent::MouseMove, x, y - i % 40, TwSystemEvent::LeftButton});
        gui.Pump();
    });
    Measure("1000 moves of it, painted once", 20, [&](int) {
        for (int i = 0; i < 1000; ++i)
            display.Send({TwSystemEvent::MouseMove, x, y - i % 40, TwSystemEvent::LeftButton});
        gui.Pump();
    });

    const auto sound = MakeSound(600);
    Measure("a waveform of ten minutes", 3, [&](int) { waveform.SetSample(sound); });
    Measure("a zoom step in it", 60, [&](int i) {
        const double share = std::pow(0.8, i);
        viewer->SetZoom({0.4 * (1 - share), 0.4 * (1 - share) + share}, {0, 1});
        gui.Pump();
    });
    if (argc < 2) return 0;
    viewer->SetZoom({0, 1}, {0, 1});
    TwStdFileStream file(TwString::FromUtf8(argv[1]), TwStdFileStream::ForWriting | TwStdFileStream::Create);
    window.TakePicture().SavePNG(file);
}
