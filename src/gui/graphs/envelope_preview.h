#pragma once

#include "gui/raster/color.h"

class TwDrawer;
class TwEnvelope;

/// The curve of an envelope across the whole drawer, one pixel from its borders, in the style's colour for
/// shapes.
void DrawEnvelopePreview(const TwEnvelope& envelope, TwDrawer& drawer, TwColorOp op);
