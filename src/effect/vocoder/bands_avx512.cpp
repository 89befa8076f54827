#include "effect/vocoder/band_kernel.h"

VocoderBandKernel& ProcessBandsAvx512 = ProcessBands;
