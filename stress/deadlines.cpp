// Whether each block is done in time, in small blocks with all modulators on, while states are saved and
// loaded beside it, and a knob is dragged in an open editor.
//
//     deadlines stress/Ombrel.vst3 [BLOCKS [LATE]]
//
// Fails when more than LATE blocks, by default none, take longer than they sound. Whoever may not give
// threads the priority of audio threads needs a processor that has nothing else to do. Blocks during which
// the system gave the core to somebody else are counted apart.

#include "monkey_plugin.h"
#include "settings.h"
#include "track.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <pthread.h>
#include <sys/resource.h>
#include <thread>

namespace {

constexpr int kFrames = 64;
constexpr double kRate = 48000, kLimit = 1e6 * kFrames / kRate;

/// The priority that hosts give their audio threads. Not every user may have it; then it matters what else
/// the machine does.
bool claimPriority() {
    const sched_param wanted{50};
    return pthread_setschedparam(pthread_self(), SCHED_FIFO, &wanted) == 0;
}

long interruptions() {
    rusage usage{};
    getrusage(RUSAGE_THREAD, &usage);
    return usage.ru_nivcsw;
}

} // namespace

int main(int count, char** arguments) {
    if (count < 2) {
        std::fprintf(stderr, "Usage: deadlines PLUGIN [BLOCKS [LATE]]\n");
        return 2;
    }
    const int blocks = count > 2 ? std::atoi(arguments[2]) : 1'000'000;
    const int lateAllowed = count > 3 ? std::atoi(arguments[3]) : 0;

    const UserData user;
    Track track(arguments[1]);
    host::HostedPlugin& plugin = *track.plugin;
    plugin.quirks.live = true;
    track.prepare(kRate, kFrames);
    const host::Bytes state = withModulators(plugin.saveState());
    if (!plugin.loadState(state)) {
        std::fprintf(stderr, "The plug-in refuses the state with modulators.\n");
        return 1;
    }

    std::atomic<bool> playing = true;
    int saved = 0, loaded = 0, moved = 0;
    if (!plugin.openEditor(kDragsKnob, [](host::HostedPlugin::Size) {})) {
        std::fprintf(stderr, "The plug-in opens no editor.\n");
        return 1;
    }
    std::thread window([&] {
        while (playing) {
            for (int i = 0; i < 10; ++i, ++saved) plugin.saveState();
            plugin.loadState(state);
            ++loaded;
            // The new value is there with the next block.
            for (double i = 0, before = plugin.parameter(0), now; i < 6; ++i, before = now) {
                plugin.idleEditor();
                std::this_thread::sleep_for(std::chrono::milliseconds(16));
                now = plugin.parameter(0);
                moved += now != before;
            }
        }
    });

    const bool urgent = claimPriority();
    std::vector<float> times; // microseconds
    times.reserve(blocks);
    int late = 0, silent = 0, interrupted = 0;
    double longest = 0, longestInterrupted = 0;
    for (int i = 0; i < blocks; ++i) {
        if (i % 100 == 0)
            std::this_thread::sleep_for(std::chrono::milliseconds(1)); // else the system would do it
        if (i % 1000 == 0) plugin.sendMidi({uint8_t(i % 2000 ? 0x80 : 0x90), 60, 100}, 0);
        track.feed(kFrames);
        const long before = interruptions();
        const auto start = std::chrono::steady_clock::now();
        track.process();
        const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
        if (interruptions() != before) {
            ++interrupted;
            longestInterrupted = std::max(longestInterrupted, time.count());
            continue;
        }
        longest = std::max(longest, time.count());
        late += time.count() >= kLimit;
        if (track.peak() == 0)
            ++silent;
        else
            times.push_back(float(time.count()));
    }
    playing = false;
    window.join();
    plugin.closeEditor();
    if (times.empty()) return 1;

    std::ranges::sort(times);
    const auto part = [&](double share) { return times[size_t(share * double(times.size() - 1))]; };
    std::printf(
        "%d blocks of %d samples at %g Hz, each %.0f us long; %d states saved and %d loaded meanwhile\n",
        blocks, kFrames, kRate, kLimit, saved, loaded);
    std::printf("  a knob was moved %d times\n  %s an audio thread's priority\n", moved,
                urgent ? "with" : "without");
    std::printf("  median    %8.1f us\n  99.99 %%   %8.1f us\n  longest   %8.1f us, %d were late\n",
                part(0.5), part(0.9999), longest, late);
    std::printf(
        "Silent while settings were replaced: %d. Interrupted by other programs: %d, the longest took "
        "%.1f us.\n",
        silent, interrupted, longestInterrupted);
    return late > lateAllowed || moved == 0;
}
