#include "gui/raster/loop_bodies.h"

extern constexpr RasterLoops rasterLoopsSse2 = loops;
