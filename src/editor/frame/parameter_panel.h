#pragma once

#include "editor/parameters/parameter_value.h"
#include "effect/base/plugin.h"
#include "gui/core/panels.h"

#include <memory>
#include <vector>

/// Shows the parameters of an effect, arranged as their records say: one control for each, groups in panels
/// of their own. What anybody else changes shows with the next pump.
class TwPluginParameters : public TwPanel {
public:
    /// `layout` is the frame's editor mode: sliders, knobs or buttons.
    TwPluginParameters(TwControl* parent, const TwString& name, TwPluginInfo& info, int layout);
    ~TwPluginParameters() override;

    /// For `TwFrameEditor::Refresh`: settings were loaded.
    void OnRefresh(const TwOnItemParams<uint32_t>& params);

    /// Null when it is hidden or stands in a caption. Of a group, its panel.
    TwControl* GetControl(int parameter) const { return controls_[parameter]; }

private:
    struct Item;

    TwControl* AddControl(TwControl* container, TwPluginParameter& parameter, int layout);
    TwPanel* AddGroup(TwPluginParameter& parameter, int index);

    std::vector<std::unique_ptr<Item>> items_; // go after the controls that use them
    std::vector<TwControl*> controls_;         // by parameter
};

/// A control for one parameter, with a help text that ends in its range. `needsLabel` tells whether somebody
/// has to put its name before it. Null for what has no value.
TwControl* CreateParameterControl(TwPluginParameter& parameter, TwParameterLink& link, TwControl* parent,
                                  bool& needsLabel, int layout);
