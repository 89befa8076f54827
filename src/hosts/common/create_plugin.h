#pragma once

#include "plugin/audio_plugin.h"

#include <memory>

/// Makes the plug-in that the host adapters show to their hosts. The product defines it. Null when it cannot
/// be made; the module object exists by then.
std::unique_ptr<TwAudioPlugin> CreatePluginObject();
