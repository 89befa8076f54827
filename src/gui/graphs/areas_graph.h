#pragma once

#include "dsp/equalizer/frequency_areas.h"
#include "gui/graphs/graph_editor.h"

/// Named parts of a frequency scale from 20 Hz to 20 kHz, as coloured fields in rows.
class TwAreasGraph : public TwGraph {
public:
    /// They belong to others, who repaint the editor after changes.
    explicit TwAreasGraph(const TwFrequencyAreas& areas) : areas_(areas) { interactive = false; }

    void Draw(const TwGraphEditor& editor, TwDrawer& drawer) override;

private:
    const TwFrequencyAreas& areas_;
};
