#pragma once

#include "gui/core/window.h"
#include "gui/items/menu.h"
#include "gui/presets/preset_bar.h"
#include "gui/system/task.h"
#include "product/tarnwell_plugin.h"

class TwButton;
class TwCaptionButton;
class TwControlValue;
class TwSelector;

/// What the product adds to the editor of the frame: buttons in the caption, and at the right edge a column
/// with up-sampling, gain compensation and the settings "A" to "H". It belongs to the window.
class ProductHeader : public TwEventTarget {
public:
    using OpenMenu = std::function<void(TwControl& at)>;
    ProductHeader(TwWindow& window, TwTarnwellAudioEffectPlugin& plugin, OpenMenu openMainMenu);

    TwWindow* MakePresetWindow() { return &presetBar_.MakeWindow(); }
    /// For `TwFrameEditor::refresh`.
    void OnRefresh(const TwOnItemParams<uint32_t>& params);

private:
    /// The factor of up-sampling, as its control has it.
    struct Upsampling {
        explicit operator int32_t() const { return plugin.GetUpsamplingFactor(); }
        Upsampling& operator=(int32_t factor) {
            plugin.SetUpsamplingFactor(factor);
            return *this;
        }
        TwTarnwellAudioEffectPlugin& plugin;
    };
    struct GainCompensation {
        explicit operator bool() const { return isOn; }
        GainCompensation& operator=(bool on);
        TwTarnwellAudioEffectPlugin& plugin;
        bool isOn = false; // at the last refresh
    };
    struct Slot {
        explicit operator int32_t() const { return plugin.GetCurrentSlot(); }
        Slot& operator=(int32_t slot) {
            plugin.SelectSlot(slot);
            return *this;
        }
        TwTarnwellAudioEffectPlugin& plugin;
    };

    void CreateColumn();
    void Update();
    void OnRandom();
    void OnChannelMode(const TwOnItemParams<TwCaptionButton*>& params);
    void OnSettings(const TwOnItemParams<TwCaptionButton*>& params);
    TwTask<> SetGain();
    TwTask<> SetGainNow();
    TwTask<> SetGainOfAllPresets();
    TwTask<> ExchangePresets();
    void Copy();
    TwTask<> Paste();

    TwWindow& window_;
    TwTarnwellAudioEffectPlugin& plugin_;
    const OpenMenu openMainMenu_;
    TwPresetBar presetBar_;
    Upsampling upsamplingFactor_{plugin_};
    GainCompensation gainCompensation_{plugin_};
    Slot slot_{plugin_};
    TwCaptionButton* channelMode_ = nullptr;
    TwControlValue* upsampling_ = nullptr;
    TwSelector* slots_ = nullptr;
    TwButton* gainButton_ = nullptr;
    std::unique_ptr<TwMenu> menu_;
    bool isExchanging_ = false;
    TwTasks tasks_;
};

/// Name and description of a channel mode, as rich text.
TwString GetChannelModeHelp(int mode);
