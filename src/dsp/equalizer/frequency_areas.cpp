#include "dsp/equalizer/frequency_areas.h"

#include "io/store.h"

void TwFrequencyAreas::Area::Store(const TwStoreContext& context) {
    constexpr auto KeepMissing = TwStoreContext::KeepMissing, WriteAlways = TwStoreContext::WriteAlways;
    context.Sub("Min").StoreDouble("value", minimum, 2.0, WriteAlways);
    context.Sub("Max").StoreDouble("value", maximum, 2.0, WriteAlways);
    context.StoreText("Color", color, {}, WriteAlways);
    context.StoreInt("Enabled", enabled, 1, WriteAlways);
    enabled &= 3;
    context.StoreInt("Row", row, 0, KeepMissing);
    context.StoreInt("Height", height, 0, KeepMissing);
    context.StoreText("Name", name, {}, KeepMissing);
}

void TwFrequencyAreas::Store(const TwStoreContext& context) {
    if (context.saving) context.item->DeleteSubItemsByName("Item");
    context.StoreList(areas, "Item", true);
    context.StoreInt("RowHeight", rowHeight, 20);
    context.StoreFlag("FromTop", fromTop, false);
    context.StoreFlag("InvertRows", invertRows, false);
    context.StoreFlag("MaximizeRows", maximizeRows, false);
    context.StoreDouble("Alpha", alpha, 0.5);
}
