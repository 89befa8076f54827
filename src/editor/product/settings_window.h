#pragma once

#include "editor/parameters/form.h"
#include "gui/controls/check_box.h"
#include "gui/system/task.h"
#include "product/tarnwell_plugin.h"

#include <deque>

/// What concerns the plug-in as a whole and is no parameter. Each click takes effect at once.
class SettingsWindow : public EditorWindow {
public:
    SettingsWindow(TwWindow& owner, TwTarnwellAudioEffectPlugin& plugin);

    /// For `TwFrameEditor::refresh`: the main window and projects change some of it, too.
    void OnRefresh(const TwOnItemParams<uint32_t>& params);

private:
    void AddGeneral(TwControl* panel);
    void AddChannelModes(TwControl* panel);
    void AddProtection(TwControl* panel);

    using Change = std::function<void(bool on)>;
    TwCheckBox* AddBox(TwControl* panel, const TwString& name, const TwString& markup,
                       const std::function<bool()>& isOn, const Change& change);
    void OnClicked(const TwOnNotifyParams& params);
    void ReadChoices();
    void Inform(const TwString& text);
    TwTask<> ExchangePresets();

    TwTarnwellAudioEffectPlugin& plugin_;
    struct Choice {
        TwCheckBox* box;
        std::function<bool()> isOn;
        Change change;
    };
    std::vector<Choice> choices_;
    TwCheckBoxGroup channelModes_, protection_;
    std::unique_ptr<TwWindow> surround_;
    TwTasks tasks_;
};

/// Which channels are processed in surround mode.
class SurroundWindow : public EditorWindow {
public:
    SurroundWindow(TwWindow& owner, TwTarnwellAudioEffectPlugin& plugin);

private:
    std::deque<FunctionLink> channels_;
};
