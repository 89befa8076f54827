#include "effect/vocoder/band_kernel.h"

void ProcessBandsAvx2(const VocoderBandPlan& plan, const VocoderBlock& block, VocoderChannelState& state,
                      VocoderScratch& scratch, const VocoderTileSignals& signals) {
    ProcessBands(plan, block, state, scratch, signals);
}
