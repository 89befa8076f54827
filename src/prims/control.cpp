#include "prims/control.h"

#include <cmath>
#include <cstring>
#include <immintrin.h>

namespace {

// Bits 0 to 5 of the x87 words, exceptions and their masks alike.
constexpr uint32_t exceptions[] = {PrimsFpInvalid,  PrimsFpDenormal,  PrimsFpZeroDivide,
                                   PrimsFpOverflow, PrimsFpUnderflow, PrimsFpInexact};

uint32_t fromStatus(uint16_t word) {
    uint32_t result = 0;
    for (int i = 0; i < 6; ++i)
        if (word >> i & 1) result |= exceptions[i];
    return result;
}

uint32_t fromControl(uint16_t word) {
    constexpr uint32_t precisions[] = {PrimsFp24Bits, 0, PrimsFp53Bits, 0};
    return fromStatus(word) | (word >> 2 & PrimsFpTowardsZero) | precisions[word >> 8 & 3] |
           (word >> 12 & 1 ? +PrimsFpAffine : 0);
}

uint16_t toControl(uint32_t word) {
    const uint32_t precision = word & PrimsFpPrecision;
    uint32_t result = (word & PrimsFpTowardsZero) << 2 | (word & PrimsFpAffine ? 1 << 12 : 0) |
                      (precision == 0               ? 3 << 8
                       : precision == PrimsFp53Bits ? 2 << 8
                                                    : 0);
    for (int i = 0; i < 6; ++i)
        if (word & exceptions[i]) result |= 1u << i;
    return uint16_t(result);
}

} // namespace

uint32_t PrimsGetMxcsr() { return _mm_getcsr(); }
void PrimsSetMxcsr(uint32_t value) { _mm_setcsr(value); }
uint32_t PrimsResetMxcsr() { return PrimsSetMxcsrMasked(0x1F80, ~0u); }
uint32_t PrimsSetMxcsrMasked(uint32_t value, uint32_t mask) {
    const uint32_t before = _mm_getcsr();
    _mm_setcsr((before & ~mask) | (value & mask));
    return before;
}
uint32_t PrimsSetMxcsrRounding(uint32_t field) {
    constexpr uint32_t mask = 0x6000;
    const uint32_t before = _mm_getcsr();
    if ((before & mask) != field) _mm_setcsr((before & ~mask) | field);
    return before;
}
bool PrimsHasDaz() {
    alignas(16) unsigned char image[512] = {};
    __asm__("fxsave %0" : "+m"(image));
    uint32_t mask;
    std::memcpy(&mask, image + 28, sizeof mask);
    return mask >> 6 & 1;
}

uint16_t PrimsGetX87Control() {
    uint16_t word;
    __asm__ volatile("fnstcw %0" : "=m"(word));
    return word;
}
void PrimsSetX87Control(uint16_t value) { __asm__ volatile("fldcw %0" : : "m"(value)); }
uint16_t PrimsSetX87ControlMasked(uint16_t value, uint16_t mask) {
    const uint16_t before = PrimsGetX87Control();
    PrimsSetX87Control(uint16_t((before & ~mask) | (value & mask)));
    return before;
}
uint16_t PrimsSetX87ControlIfChanged(uint16_t value, uint16_t mask) {
    const uint16_t before = PrimsGetX87Control();
    if ((before & mask) != value) PrimsSetX87Control(uint16_t((before & ~mask) | value));
    return before;
}
uint16_t PrimsGetX87Status() {
    uint16_t word;
    __asm__ volatile("fnstsw %0" : "=m"(word));
    return word;
}
uint16_t PrimsGetClearX87Status() {
    const uint16_t word = PrimsGetX87Status();
    __asm__ volatile("fnclex");
    return word;
}

uint32_t PrimsControlFpX87(uint32_t newWord, uint32_t mask) {
    const uint32_t word = (newWord & mask) | (fromControl(PrimsGetX87Control()) & ~mask);
    PrimsSetX87Control(toControl(word));
    return word;
}
uint32_t PrimsStatusFpX87() { return fromStatus(PrimsGetX87Status()); }
uint32_t PrimsClearFpX87() { return fromStatus(PrimsGetClearX87Status()); }

bool PrimsIsNan_f64(double x) { return std::isnan(x); }
bool PrimsIsFinite_f64(double x) { return std::isfinite(x); }
double PrimsRoundToInt_f64(double x) {
    constexpr double limit = 9007199254740991;
    return std::fabs(x) < limit ? double(_mm_cvtsd_si64(_mm_set_sd(x))) : x;
}
