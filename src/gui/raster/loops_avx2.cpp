#include "gui/raster/loop_bodies.h"

extern constexpr RasterLoops rasterLoopsAvx2 = loops;
