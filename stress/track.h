#pragma once

#include "hosted_plugin.h"

#include <filesystem>
#include <memory>
#include <vector>

/// A plug-in in a track of a song that never pauses: a synthesizer's chord goes to its main input and a voice
/// to the side chain.
///
///     Track track(path, host::Interface::vst3);
///     track.prepare(48000, 64);
///     track.play(64);
class Track {
public:
    explicit Track(const std::filesystem::path& file, std::optional<host::Interface> interface = {});

    void prepare(double sampleRate, int largestBlock);
    /// Asks for so many channels a bus. The plug-in may want it otherwise.
    void arrange(int channels);

    // One block: all in one, or step by step for those that measure `process` or spoil what goes in.
    float play(int frames);
    void feed(int frames);
    void process() { plugin->process(block, &song); }
    /// The loudest sample that came out, or NaN if any of them is no number.
    float peak() const;

    std::unique_ptr<host::HostedPlugin> plugin;
    host::AudioBlock block;
    host::Transport song;
    double sampleRate = 44100;
    int largestBlock = 1024;

private:
    void connect();

    using Bus = std::vector<std::unique_ptr<float[]>>;
    std::vector<Bus> inputs, outputs;
};
