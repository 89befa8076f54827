#include "editor/vocoder/band_matrix_window.h"

#include "gui/controls/check_grid.h"
#include "gui/controls/standard_buttons.h"
#include "gui/core/caption_button.h"

#include <algorithm>

BandMatrixWindow::BandMatrixWindow(TwWindow& owner, OmbrelAudioEffectPlugin& effect)
    : TwWindow(owner, "VocoderBandMatrix", Translate("Band matrix")), effect_(effect),
      presets_("OmbrelBandMatrix",
               {.save =
                    [&effect](TwXMLItem& preset) {
                        effect.StoreMatrix({true, &preset});
                    },
                .load = [this](TwXMLItem& preset) { return LoadPreset(preset); }},
               currentPreset_),
      presetBar_(*this, presets_) {
    constexpr int MaxShown = 50;
    saveSubControlState = false;
    SetHelpText(Translate("<name>Band matrix</name> chooses which bands of the voice open which bands of the "
                          "synthesizer. On the diagonal each one opens its own, and words can be understood. "
                          "Move the line to shift the formants, turn it round to make low sounds open high "
                          "bands, or draw points by hand for voices that never existed. Columns are bands of "
                          "the modulator, rows those of the carrier.<p><control>Reset</control> brings the "
                          "diagonal back."));
    SetCaptionType(TwCaptionType::Normal);
    const TwOkCancelButtonBar buttons(this, false);

    auto reset = std::make_unique<TwCaptionButton>("Reset", TextContent(Translate("Reset")));
    reset->OnClick.Connect<&BandMatrixWindow::OnReset>(this);
    AddCaptionButton(std::move(reset));

    const int count = std::min(effect.GetBandCount(), MaxShown);
    grid_ = new TwCheckGrid(this, "Matrix", {count, count});
    grid_->minimalClientSize = {456, 450};
    grid_->OnNotify.Connect<&BandMatrixWindow::OnGridChanged>(this);
    for (int modulator = 0; modulator < count; ++modulator)
        for (int carrier = 0; carrier < count; ++carrier)
            grid_->BindCell({modulator, carrier}, &effect.bands.matrix[modulator][carrier]);
    SetClientControl(grid_);
}

bool BandMatrixWindow::LoadPreset(TwXMLItem& preset) {
    effect_.StoreMatrix({false, &preset});
    effect_.Update();
    grid_->Invalidate();
    return true;
}

void BandMatrixWindow::OnReset(const TwOnItemParams<TwCaptionButton*>&) {
    {
        TwLockGuard guard(*effect_.lock);
        const int count = effect_.GetBandCount();
        for (int modulator = 0; modulator < count; ++modulator)
            for (int carrier = 0; carrier < count; ++carrier)
                effect_.bands.matrix[modulator][carrier] = modulator == carrier;
    }
    grid_->Invalidate();
    effect_.Update();
}
