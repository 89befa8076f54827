// Tables of the formulas. Each entry is computed by the compiler far beyond its precision and rounded once.
#pragma once

#include <array>

namespace vector_math {

// For x = 1 + j/512 its reciprocal r, rounded to 23 bits after the point, and -ln(r), as one number and as a
// sum of 25 bits and the rest. From j = 256 on it is -ln(2 r).
struct LnEntry {
    double reciprocal, ln, high, low;
};
extern const std::array<LnEntry, 513> lnTable;

// 2^(j/64) as a sum of 45 bits and the rest.
struct ExpEntry {
    double high, low;
};
extern const std::array<ExpEntry, 64> expTable;
// 2^(j/64) as the nearest double and the rest relative to that.
extern const std::array<ExpEntry, 64> expTableOpen;
// 2^(j/128).
extern const std::array<double, 128> expTableShort;

// For x = 1 + j/128 the quotient c / x with c = 111/256, cut to 8 bits, and what log10(x) is when x is taken
// for c / quotient: 9 bits and the rest. From j = 64 on less log10(2).
struct Log10Entry {
    float quotient, high, low;
};
extern const std::array<Log10Entry, 129> log10Table;

// For x = 1 + j/256.
struct PowerLnEntry {
    double ln, reciprocal;
};
extern const std::array<PowerLnEntry, 257> powerLnTable;
// 2^(j/128) rounded down, and the rest relative to that.
struct PowerExpEntry {
    float high, low;
};
extern const std::array<PowerExpEntry, 128> powerExpTable;

} // namespace vector_math
