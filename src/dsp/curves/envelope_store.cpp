#include "dsp/curves/envelope.h"
#include "io/store.h"

#include <algorithm>
#include <iterator>

namespace {

/// Types are stored by name. An unknown name means the first one.
template<class Type, size_t Count> void StoreName(const TwStoreContext& context, const TwString& key,
                                                  int32_t& value, int32_t defaultValue,
                                                  const Type (&types)[Count]) {
    const bool isKnown = value >= 0 && value < std::ssize(types);
    TwString name = context.saving && isKnown ? TwString::Literal(types[value].name) : TwString();
    context.StoreText(key, name, TwString::Literal(types[defaultValue].name));
    if (context.saving) return;
    const auto* found = std::find_if(std::begin(types), std::end(types), [&](const Type& type) {
        return CompareNoCase(TwString::Literal(type.name), name) == 0;
    });
    value = found == std::end(types) ? 0 : static_cast<int32_t>(found - types);
}

} // namespace

void TwEnvelopePoint::Store(const TwStoreContext& context) {
    context.StoreDouble("x", x, 0.0);
    context.StoreDouble("y", y, 0.0);
    context.StoreDouble("c", curvature, 0.0);
    context.StoreDouble("cx", curvatureX, 0.0);
    if (!context.saving) {
        curvature = std::clamp(curvature, -1.0, 1.0);
        curvatureX = std::clamp(curvatureX, -1.0, 1.0);
    }
    StoreName(context, "Type", type, curvature == 0.0 ? Mode2 : Mode3, EnvelopePointTypes);

    int32_t storedFlags = flags;
    if (!context.saving && !context.item->FindAttribute("Flags")) {
        // Old documents know the fixed axes only.
        context.StoreInt("fixed", storedFlags, 0);
        storedFlags |= LockSides | Proportional;
    } else {
        context.StoreInt("Flags", storedFlags, 0, TwStoreContext::WriteAlways);
    }
    if (!context.saving) flags = static_cast<uint8_t>(storedFlags);

    StoreName(context, "SmoothingType", smoothingType, 0, EnvelopeSmoothingTypes);
    context.StoreDouble("SmoothX1", smoothLeft, 0.0);
    if (!Has(LockSides))
        context.StoreDouble("SmoothX2", smoothRight, 0.0);
    else if (!context.saving)
        smoothRight = smoothLeft;
}

void TwEnvelope::Store(const TwStoreContext& context) {
    context.StoreFlag("DrawingMode", drawingMode, false);
    context.StoreFlag("SnapToGridX", snapToGridX, false);
    context.StoreFlag("SnapToGridY", snapToGridY, false);
    context.StoreInt("OverrideUnitsX", overrideUnitsX, 0);
    context.StoreInt("OverrideUnitsY", overrideUnitsY, 0);
    if (storeRanges) {
        context.StoreDouble("MinX", minX, 0.0);
        context.StoreDouble("MinY", minY, 0.0);
        context.StoreDouble("MaxX", maxX, 1.0);
        context.StoreDouble("MaxY", maxY, 1.0);
    }
    StorePoints(context, "Point", true);
    if (!context.saving) Normalize();
}

void TwEnvelope::StorePoints(const TwStoreContext& context, const TwString& name, bool clearFirst) {
    context.StoreList(points, name, clearFirst);
}
