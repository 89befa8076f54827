#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

/// What the fake plug-in has seen of its host, for tests to look at: the library exports the function
/// `fakeLog`.
struct FakeLog {
    struct Midi {
        int offset;
        std::array<uint8_t, 3> bytes;
        bool operator==(const Midi&) const = default;
    };
    struct Change {
        int parameter, offset;
        double value;
    };

    int instances = 0, modules = 0, blocks = 0;
    double sampleRate = 0;
    int largestBlock = 0;
    bool running = false;
    double tempo = 0, position = 0, bar = 0;
    bool playing = false;
    std::vector<Midi> midi;
    std::vector<Change> changes;
};

inline FakeLog fakeLogRecord;

/// A gain with a side chain, small enough to know every sample of its output by heart:
/// output = (main + amount * side chain) * 2 * gain, 64 samples late while "Look ahead" is on.
struct FakeGain {
    enum Index { kGain, kAmount, kLookAhead, kCount };
    static constexpr int kDelay = 64;
    static constexpr const char* kNames[kCount] = {"Gain", "Side chain", "Look ahead"};
    static constexpr std::array<float, kCount> kDefaults = {0.5f, 1.f, 0.f};

    FakeGain() { ++fakeLogRecord.instances; }
    ~FakeGain() { --fakeLogRecord.instances; }

    int latency() const { return values[kLookAhead] > 0.5f ? kDelay : 0; }

    void set(int index, double value) {
        if (index >= 0 && index < kCount && value >= 0 && value <= 1) values[index] = float(value);
    }
    float get(int index) const { return index >= 0 && index < kCount ? values[index] : 0; }

    std::string text(int index) const {
        if (index == kLookAhead) return latency() ? "On" : "Off";
        return std::to_string(int(get(index) * (index == kGain ? 200 : 100) + 0.5f));
    }
    static std::string unit(int index) { return index >= 0 && index < kLookAhead ? "%" : ""; }

    void reset() { delays = {}; }

    /// Any pointer can be null.
    void process(const float* main, const float* side, float* out, int frames, int channel) {
        std::array<float, kDelay>& delay = delays[channel];
        for (int i = 0; i < frames; ++i) {
            float sample = (main ? main[i] : 0) + (side ? values[kAmount] * side[i] : 0);
            sample = sample - sample == 0 ? sample * 2 * values[kGain] : 0; // no NaN, no infinity
            if (latency()) std::swap(sample, delay[(position + i) % kDelay]);
            if (out) out[i] = sample;
        }
    }
    void advance(int frames) { position = (position + frames) % kDelay; }

    std::vector<uint8_t> save() const {
        std::vector<uint8_t> state(4 + sizeof values, 'F');
        std::memcpy(&state[4], values.data(), sizeof values);
        return state;
    }
    bool load(const uint8_t* state, size_t size) {
        std::array<float, kCount> stored;
        if (!state || size != 4 + sizeof stored || std::memcmp(state, "FFFF", 4)) return false;
        std::memcpy(stored.data(), state + 4, sizeof stored);
        for (const float value : stored)
            if (!(value >= 0 && value <= 1)) return false;
        values = stored;
        return true;
    }

private:
    std::array<float, kCount> values = kDefaults;
    std::array<std::array<float, kDelay>, 2> delays{};
    int position = 0;
};
