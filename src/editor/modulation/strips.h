// The rows of modulators and multiparameters at the bottom of the editor.
#pragma once

#include "gui/core/panels.h"
#include "gui/items/menu.h"
#include "plugin/frame/frame.h"

/// What opens and closes from these rows. Whoever builds the editor sets all of it.
struct ModulationWindows {
    std::function<void(int index)> openModulator, openMultiParameter;
    std::function<void(int index)> closeModulator, closeMultiParameter;
    std::function<void(int multiParameter)> attachMIDIController;
    std::function<void()> openModulatorPresets;
    std::function<void(bool onlyEnabled)> randomizeModulators;
};

/// A button for each modulator, with a switch and a menu for learning, and one for what concerns them all.
class ModulatorStrip : public TwContainer {
public:
    ModulatorStrip(TwControl* parent, TwFrame& frame, const ModulationWindows& windows);
    ~ModulatorStrip() override;

    /// For `TwFrameEditor::refresh`.
    void OnRefresh(const TwOnItemParams<uint32_t>& params);

private:
    struct Item;

    void Update();
    void ShowMenu(TwControl& at);

    TwFrame& frame_;
    const ModulationWindows windows_;
    std::vector<std::unique_ptr<Item>> items_;
    std::unique_ptr<TwMenu> menu_;
};

/// A button for each multiparameter, with its value or its switch.
class MultiParameterStrip : public TwContainer {
public:
    MultiParameterStrip(TwControl* parent, TwFrame& frame, const ModulationWindows& windows);
    ~MultiParameterStrip() override;

    void OnRefresh(const TwOnItemParams<uint32_t>& params);

private:
    struct Item;

    void Update();

    TwFrame& frame_;
    const ModulationWindows windows_;
    std::vector<std::unique_ptr<Item>> items_;
};
