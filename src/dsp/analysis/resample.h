#pragma once

/// Stretches an array to another length by linear interpolation; its ends stay. `out` may be `in`.
void ResampleLinear(float* out, int newLength, const float* in, int length);

inline void ResampleInPlace(float* data, int length, int newLength) {
    ResampleLinear(data, newLength, data, length);
}
