#pragma once

#include "effect/base/parameter.h"
#include "effect/base/plugin.h"
#include "platform/not_copied.h"

class TwStoreContext;

/// Ties an oscillator to the host's tempo and song position.
class TwAudioPluginHostSync : platform::NotCopied {
public:
    /// `suffix` ends the keys of its parameters, where an effect has several. There are lengths from 128
    /// whole notes to 1/128, or with `hasShortNotes` from 64 to 1/256.
    explicit TwAudioPluginHostSync(const TwString& suffix = {}, bool hasShortNotes = false);

    TwRelaxed<bool> enabled;
    TwPluginParameter group; // switches `enabled`
    TwPluginParameter length, type, phase;

    /// Replaces what the host decides: with its tempo, the increment per sample, and while it plays the
    /// phase, too.
    void ComputeSync(const TwProcessingContext& context, double sampleRate, double& increment,
                     double& phase) const;

    void Reset();
    void Store(const TwStoreContext& context);

private:
    const int wholeNote_; // its place among the lengths
};
