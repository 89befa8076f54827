#pragma once

#include "dsp/audiofile/mpeg/frame.h"
#include "dsp/audiofile/mpeg/subbands.h"

namespace mpeg {

/// Decodes a frame of layer I or II. They differ in their tables and in how many values share a scale. A
/// damaged frame becomes silence.
void DecodeLayer12(const Frame& frame, Subbands& subbands);

} // namespace mpeg
