// What the whole plug-in costs its host, as a table for the README: how much of one core it takes for stereo
// at 48 kHz in blocks of 512 samples, and how long its host waits for instances and states. Each figure is
// the best of many short runs, so other programs hardly matter.

#include "settings.h"
#include "timing.h"
#include "track.h"

#include <algorithm>
#include <cstdio>

namespace {

constexpr double Rate = 48000;
constexpr int Frames = 512;

/// Seconds.
template<class F> double Measure(int runs, const F& call) {
    double best = 1e9;
    for (int i = 0; i < runs; ++i) best = std::min(best, MeasureSeconds(1, call));
    return best;
}

void Set(host::HostedPlugin& plugin, const char* name, double value) {
    const std::vector<host::Parameter> parameters = plugin.parameters();
    const auto found = std::ranges::find(parameters, name, &host::Parameter::name);
    if (found == parameters.end()) throw host::Error(std::string("There is no parameter ") + name + ".");
    plugin.setParameter(int(found - parameters.begin()), value);
}

/// Per cent of real time.
double MeasureSound(int bands, bool highestOrders, bool modulators) {
    Track track(PLUGIN);
    host::HostedPlugin& plugin = *track.plugin;
    Set(plugin, "Filters - Bands", (bands - 4) / 96.0);
    if (highestOrders)
        for (const char* name : {"Filters - Car order", "Filters - Mod order"}) Set(plugin, name, 1);
    if (modulators && !plugin.loadState(withModulators(plugin.saveState())))
        throw host::Error("The plug-in refuses the state with modulators.");
    track.prepare(Rate, Frames);
    for (int i = 0; i < 50; ++i) track.play(Frames);
    if (!(track.play(Frames) > 1e-3f)) throw host::Error("The plug-in is silent.");
    return 100 * Measure(1000, [&] { track.process(); }) / (Frames / Rate);
}

} // namespace

int main() {
    const UserData user;
    std::printf("| share of one core | modulators off | all four on |\n|---|---|---|\n");
    for (const bool highest : {false, true})
        for (const int bands : {32, 100}) {
            std::printf("| %d bands, %s orders |", bands, highest ? "highest" : "default");
            for (const bool modulators : {false, true})
                std::printf(" %.1f %% |", MeasureSound(bands, highest, modulators));
            std::printf("\n");
        }

    const Track track(PLUGIN); // hosts open a second one faster than the first
    const host::Bytes state = withModulators(track.plugin->saveState());
    const struct {
        const char* what;
        double seconds;
    } rows[] = {
        {"open another instance", Measure(50, [] { host::HostedPlugin::load(PLUGIN); })},
        {"load a state", Measure(200, [&] { track.plugin->loadState(state); })},
        {"save a state", Measure(200, [&] { track.plugin->saveState(); })},
    };
    std::printf("\n| time to | |\n|---|---|\n");
    for (const auto& row : rows) std::printf("| %s | %.1f ms |\n", row.what, 1000 * row.seconds);
}
