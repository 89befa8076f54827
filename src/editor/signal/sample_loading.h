#pragma once

#include "dsp/audiofile/audio_sample.h"
#include "gui/core/window.h"
#include "gui/system/task.h"

/// Gets the sound and the file that it came from. May throw.
using UseSample = std::function<void(TwAudioSample sample, const TwString& path)>;

/// Asks for a sound file and loads it, while the user sees how far that is. What goes wrong is told to him.
TwTask<> ChooseSample(TwWindow& owner, TwString title, UseSample use);
/// Loads that file, if it is still there.
TwTask<> ReloadSample(TwWindow& owner, TwString path, UseSample use);
