#include "effect/vocoder/band_kernel.h"

VocoderBandKernel& ProcessBandsSse2 = ProcessBands;
