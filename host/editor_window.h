#pragma once

#include "renderer.h"

namespace host {

/// Opens the plug-in's window, and returns when the user closes it. Meanwhile the session plays over and
/// over, as fast as it would be heard; one without sound is silent. Throws Error without a screen or a
/// window.
void showEditor(HostedPlugin& plugin, const Session& session);

} // namespace host
