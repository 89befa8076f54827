#pragma once

#include "effect/base/plugin.h"
#include "presets/manager.h"

/// The presets of one group of an effect's parameters. The effect keeps them and names them in the record
/// that begins the group; its panel then offers them.
///
/// Groups whose keys differ only by the number at their end can share presets: give them the same name.
class TwPresetManagerPluginGroup : public TwPresetManager {
public:
    TwPresetManagerPluginGroup(const TwString& name, TwPlugin& plugin, int firstParameter)
        : TwPresetManager(
              name, {.save = [&plugin, firstParameter](
                                 TwXMLItem& preset) { plugin.SaveParameterGroup(firstParameter, preset); },
                     .load =
                         [&plugin, firstParameter](TwXMLItem& preset) {
                             plugin.LoadParameterGroup(firstParameter, preset);
                             return true;
                         }}) {}
};
