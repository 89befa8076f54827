#include "effect/vocoder/band_kernel.h"

void ProcessBandsSse2(const VocoderBandPlan& plan, const VocoderSources& sources, const VocoderBlock& block,
                      VocoderChannelState& state, VocoderScratch& scratch,
                      const VocoderTileSignals& signals) {
    ProcessBands(plan, sources, block, state, scratch, signals);
}
