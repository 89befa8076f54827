#include "prims/iir.h"

#include <algorithm>
#include <initializer_list>
#include <new>

namespace {

constexpr uint32_t tag(const char (&text)[5]) {
    uint32_t value = 0;
    for (int i = 3; i >= 0; --i) value = value << 8 | uint8_t(text[i]);
    return value;
}
constexpr uint32_t chainTag = tag("81II"), orderTag = tag("71II");

} // namespace

// The numbers follow the record in its block: the sections of a chain, or b0 ... bN, a1 ... aN and the delays
// of a filter of order N, with a zero after the last delay.
struct alignas(32) IirState {
    uint32_t tag;
    uint32_t ownedByLibrary;
    int32_t size; // sections or order

    Biquad<double>* sections() { return reinterpret_cast<Biquad<double>*>(this + 1); }
    double* taps() { return reinterpret_cast<double*>(this + 1); }
    double* delays() { return taps() + 2 * ptrdiff_t(size) + 1; }
};

namespace {

PrimsStatus setSections(const double* taps, IirState* state) {
    for (int i = 0; i < state->size; ++i, taps += 6) {
        if (taps[3] == 0 || taps[0] == 0) return PrimsDivideByZero;
        const double r = 1 / taps[3];
        Biquad<double>& section = state->sections()[i];
        section.b0 = taps[0] * r;
        section.b1 = taps[1] * r;
        section.b2 = taps[2] * r;
        section.a1 = taps[4] * r;
        section.a2 = taps[5] * r;
    }
    return PrimsOk;
}

PrimsStatus setOrder(const double* taps, IirState* state) {
    const ptrdiff_t order = state->size;
    const double a0 = taps[order + 1];
    if (a0 == 0) return PrimsDivideByZero;
    const double r = 1 / a0;
    for (ptrdiff_t i = 0; i <= order; ++i) state->taps()[i] = taps[i] * r;
    for (ptrdiff_t i = 1; i <= order; ++i) state->taps()[order + i] = taps[order + 1 + i] * r;
    return PrimsOk;
}

IirState* create(uint32_t tag, int size, ptrdiff_t bytes) {
    void* const block = PrimsAlignedMalloc(ptrdiff_t(sizeof(IirState)) + bytes);
    return block ? new (block) IirState{tag, 1, size} : nullptr;
}

// Hands a new record to the caller, or frees it when its taps were refused.
PrimsStatus finish(PrimsStatus status, IirState* state, IirState** out) {
    if (status == PrimsOk)
        *out = state;
    else
        PrimsAlignedFree(state);
    return status;
}

// A piece goes through one section after the other, each with its delays in registers.
void processSections(const float* src, float* dst, int len, IirState* state) {
    constexpr int piece = 64;
    for (int done = 0; done < len; done += piece) {
        const int n = std::min(piece, len - done);
        double values[piece];
        std::copy_n(src + done, n, values);
        for (int s = 0; s < state->size; ++s) {
            Biquad<double> section = state->sections()[s];
            for (int i = 0; i < n; ++i) values[i] = biquad(section, values[i]);
            state->sections()[s] = section;
        }
        std::copy_n(values, n, dst + done);
    }
}

void processOrder(const float* src, float* dst, int len, IirState* state) {
    const ptrdiff_t order = state->size;
    const double *const b = state->taps(), *const a = b + order;
    double* const d = state->delays();
    for (int i = 0; i < len; ++i) {
        const double x = src[i], y = b[0] * x + d[0];
        for (ptrdiff_t k = 1; k <= order; ++k) d[k - 1] = (b[k] * x - a[k] * y) + d[k];
        dst[i] = float(y);
    }
}

PrimsStatus release(IirState* state, std::initializer_list<uint32_t> family) {
    if (!state) return PrimsNullPointer;
    if (std::find(family.begin(), family.end(), state->tag) == family.end()) return PrimsWrongTag;
    if (state->ownedByLibrary) PrimsAlignedFree(state);
    return PrimsOk;
}

} // namespace

PrimsStatus IirInitAllocBiquad_f64taps(IirState** out, const double* taps, int sections,
                                       const double* delays) {
    if (!out || !taps) return PrimsNullPointer;
    if (sections < 1) return PrimsBadSections;
    IirState* const state = create(chainTag, sections, sections * ptrdiff_t(sizeof(Biquad<double>)));
    if (!state) return PrimsNoMemory;
    for (ptrdiff_t i = 0; i < sections; ++i) {
        Biquad<double>& section = *new (&state->sections()[i]) Biquad<double>{};
        if (delays) section.d0 = delays[2 * i], section.d1 = delays[2 * i + 1];
    }
    return finish(setSections(taps, state), state, out);
}

PrimsStatus IirInitAlloc_f64taps(IirState** out, const double* taps, int order, const double* delays) {
    if (!out || !taps) return PrimsNullPointer;
    if (order < 0) return PrimsBadOrder;
    IirState* const state = create(orderTag, order, (3 * ptrdiff_t(order) + 2) * ptrdiff_t(sizeof(double)));
    if (!state) return PrimsNoMemory;
    std::fill_n(state->delays(), ptrdiff_t(order) + 1, 0.0);
    if (delays) std::copy_n(delays, order, state->delays());
    return finish(setOrder(taps, state), state, out);
}

PrimsStatus IirSetTaps_f64taps(const double* taps, IirState* state) {
    if (!taps || !state) return PrimsNullPointer;
    switch (state->tag) {
    case chainTag: return setSections(taps, state);
    case orderTag: return setOrder(taps, state);
    default: return PrimsWrongTag;
    }
}

PrimsStatus IirProcess_f32_f64taps(const float* src, float* dst, int len, IirState* state) {
    if (!src || !dst || !state) return PrimsNullPointer;
    if (len < 1) return PrimsBadLength;
    switch (state->tag) {
    case chainTag: processSections(src, dst, len, state); return PrimsOk;
    case orderTag: processOrder(src, dst, len, state); return PrimsOk;
    default: return PrimsWrongTag;
    }
}

PrimsStatus IirFreeState_f64taps(IirState* state) { return release(state, {chainTag, orderTag}); }
PrimsStatus IirFreeState_f64tapsAlt(IirState* state) { return release(state, {tag("31II"), tag("41II")}); }
PrimsStatus IirFreeState_f32taps(IirState* state) {
    return release(state, {tag("10II"), tag("20II"), tag("92II")});
}
