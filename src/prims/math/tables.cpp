#include "prims/math/tables.h"

#include <bit>
#include <cstdint>

namespace vector_math {
namespace {

using Wide = __float128; // 113 bits

constexpr Wide ln(Wide x) {
    const Wide z = (x - 1) / (x + 1);
    Wide sum = 0, power = z;
    for (int k = 1; k < 80; k += 2, power *= z * z) sum += power / k;
    return 2 * sum;
}
constexpr Wide ln2 = ln(2);
constexpr Wide ln10 = 3 * ln2 + ln(Wide(5) / 4);

constexpr Wide powerOfTwo(Wide exponent) {
    Wide sum = 1;
    for (int k = 32; k > 0; --k) sum = 1 + sum * exponent * ln2 / k;
    return sum;
}

// Clears all but the first `bits` significant bits.
constexpr double cut(double x, int bits) {
    return std::bit_cast<double>(std::bit_cast<uint64_t>(x) >> (53 - bits) << (53 - bits));
}

template<class Entry, int count, class Rule> constexpr std::array<Entry, count> tableOf(Rule rule) {
    std::array<Entry, count> table{};
    for (int j = 0; j < count; ++j) table[j] = rule(j);
    return table;
}

constexpr LnEntry lnEntry(int j) {
    const uint64_t twice = (uint64_t(1) << 33) / (512 + j); // the reciprocal times 2^24
    const double reciprocal = double((twice + 1) / 2) * 0x1p-23;
    const Wide value = 0 - ln(j < 256 ? reciprocal : 2 * reciprocal);
    const double high = cut(double(value), 25);
    return {reciprocal, double(value), high, double(value - high)};
}

constexpr ExpEntry expEntry(int j) {
    const Wide value = powerOfTwo(Wide(j) / 64);
    const double high = cut(double(value), 45);
    return {high, double(value - high)};
}

// 2^(j/64) less its nearest double, to more bits than Wide has room for beside the double: the square of the
// value is a power from the same table, and the square of the double is exact.
constexpr Wide restOfPower(int j) {
    if (j == 0) return 0;
    const int squared = j * 2 % 64;
    const int factor = j * 2 / 64 + 1;
    const Wide value = powerOfTwo(Wide(j) / 64), high = double(value);
    const Wide highOfSquare = double(powerOfTwo(Wide(squared) / 64));
    return (factor * highOfSquare - high * high + factor * restOfPower(squared)) / (value + high);
}

constexpr ExpEntry expEntryOpen(int j) {
    const double high = double(powerOfTwo(Wide(j) / 64));
    return {high, double(restOfPower(j) / high)};
}

constexpr Log10Entry log10Entry(int j) {
    constexpr double c = 111 / 256.0;
    const double quotient = cut(c * 128 / (128 + j), 8);
    const Wide value = ln(Wide(c) / (j < 64 ? quotient : 2 * quotient)) / ln10;
    const double high = cut(double(value), 9);
    return {float(quotient), float(high), float(value - high)};
}

constexpr PowerExpEntry powerExpEntry(int j) {
    const Wide value = powerOfTwo(Wide(j) / 128);
    const double high = cut(double(value), 24);
    return {float(high), float(value / high - 1)};
}

} // namespace

constexpr std::array<LnEntry, 513> lnTable = tableOf<LnEntry, 513>(lnEntry);
constexpr std::array<ExpEntry, 64> expTable = tableOf<ExpEntry, 64>(expEntry);
constexpr std::array<ExpEntry, 64> expTableOpen = tableOf<ExpEntry, 64>(expEntryOpen);
constexpr std::array<double, 128> expTableShort =
    tableOf<double, 128>([](int j) { return double(powerOfTwo(Wide(j) / 128)); });
constexpr std::array<Log10Entry, 129> log10Table = tableOf<Log10Entry, 129>(log10Entry);
constexpr std::array<PowerLnEntry, 257> powerLnTable = tableOf<PowerLnEntry, 257>([](int j) {
    return PowerLnEntry{double(ln(1 + Wide(j) / 256)), 256.0 / (256 + j)};
});
constexpr std::array<PowerExpEntry, 128> powerExpTable = tableOf<PowerExpEntry, 128>(powerExpEntry);

} // namespace vector_math
