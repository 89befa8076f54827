#pragma once

#include "core/list.h"
#include "core/string.h"

#include <cstdint>

class TwStoreContext;

/// Named parts of the frequency range, which the equalizer's graph shows behind the curve.
struct TwFrequencyAreas {
    struct Area {
        TwString name = u"Undefined";
        double minimum = 2.0, maximum = 2.0; // log10 of Hz
        TwString color;                      // RRGGBBAA
        int32_t enabled = 1;                 // two bits; shown unless both are 0
        int32_t row = 0, height = 1;         // in rows

        void Store(const TwStoreContext& context);
    };

    TwOwningList<Area> areas;
    int32_t rowHeight = 20;
    bool fromTop = false;
    bool invertRows = false;
    bool maximizeRows = true; // the rows fill the graph
    double alpha = 0.5;

    void Store(const TwStoreContext& context);
};
