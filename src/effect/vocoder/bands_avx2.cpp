#include "effect/vocoder/band_kernel.h"

VocoderBandKernel& ProcessBandsAvx2 = ProcessBands;
