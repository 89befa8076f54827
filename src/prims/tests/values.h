#pragma once

#include <cmath>
#include <vector>

// Values over many magnitudes, both signs, none twice.
inline std::vector<float> someValues(int count, int seed) {
    std::vector<float> values;
    for (int i = 0; i < count; ++i)
        values.push_back(float(std::sin(i * 12.9898 + seed) * std::pow(10.0, i % 7 - 3)));
    return values;
}
