#include "gui/raster/rows.h"

#include "gui/raster/blend.h"
#include "gui/raster/loops.h"

#include <cstring>

namespace {

int Weight(int alpha, int factor) { return (alpha + 1) * factor >> 8; }

template<TwColorOp Op> void Solid(TwColor* d, int n, TwColor color, int coverage) {
    const int a = Weight(color.alpha, coverage);
    for (int i = 0; i < n; ++i) Blend<Op>(d[i], color, a);
}

template<TwColorOp Op> void Cover(TwColor* d, const uint8_t* coverage, int n, TwColor color) {
    for (int i = 0; i < n; ++i) Blend<Op>(d[i], color, Weight(color.alpha, coverage[i]));
}

template<TwColorOp Op> void Source(TwColor* d, const TwColor* s, int n, int globalAlpha) {
    for (int i = 0; i < n; ++i) Blend<Op>(d[i], s[i], Weight(s[i].alpha, globalAlpha));
}

template<> void Solid<TwColorOp::Copy>(TwColor* d, int n, TwColor color, int coverage) {
    color.alpha = uint8_t(Weight(color.alpha, coverage));
    // As whole numbers: the compiler would write the four channels one by one.
    uint32_t bits;
    std::memcpy(&bits, &color, sizeof bits);
    for (int i = 0; i < n; ++i) std::memcpy(static_cast<void*>(d + i), &bits, sizeof bits);
}

template<> void Source<TwColorOp::Copy>(TwColor* d, const TwColor* s, int n, int globalAlpha) {
    if (globalAlpha == 255) {
        std::memmove(d, s, size_t(n) * sizeof *d);
        return;
    }
    for (int i = 0; i < n; ++i) Blend<TwColorOp::Copy>(d[i], s[i], Weight(s[i].alpha, globalAlpha));
}

template<TwColorOp Op> constexpr RowOps Loops = {Solid<Op>, Cover<Op>, Source<Op>};

constexpr RowOps nothing = {[](TwColor*, int, TwColor, int) {}, [](TwColor*, const uint8_t*, int, TwColor) {},
                            [](TwColor*, const TwColor*, int, int) {}};

} // namespace

const RasterLoops& GetRasterLoops() {
    static const RasterLoops& fastest = __builtin_cpu_supports("avx2") ? rasterLoopsAvx2 : rasterLoopsSse2;
    return fastest;
}

const RowOps& Rows(TwColorOp op, bool surface) {
    using enum TwColorOp;
    static constexpr RowOps loops[] = {
        nothing,
        nothing, // Alphablend, below
        Loops<Modulate>,
        Loops<Copy>,
        Loops<Overlay>,
        Loops<Color>,
        Loops<Invert>,
        Loops<Add>,
        Loops<Subtract>,
        Loops<Lighten>,
        Loops<Darken>,
        Loops<Difference>,
        Loops<IncContrast>,
        Loops<DecContrast>,
        Loops<LightenByContrast>,
        Loops<DarkenByContrast>,
        Loops<AddAndOverflow>,
    };
    if (op == Alphablend) return surface ? GetRasterLoops().onSurface : GetRasterLoops().alphablend;
    return loops[op <= AddAndOverflow ? size_t(op) : 0];
}
