#pragma once

#include <cstdint>

// Gains and mixes over blocks of samples.

inline void ScaleFloatInPlace(float* data, int count, float factor) {
    for (int i = 0; i < count; ++i) data[i] *= factor;
}
inline void ScaledCopyFloat(float* out, const float* in, int count, float factor) {
    for (int i = 0; i < count; ++i) out[i] = in[i] * factor;
}
inline void AddScaledFloat(float* inout, const float* in, int count, float factor) {
    for (int i = 0; i < count; ++i) inout[i] += in[i] * factor;
}
inline void MixScaledFloat(float* out, const float* a, float wa, const float* b, float wb, int count) {
    for (int i = 0; i < count; ++i) out[i] = wa * a[i] + wb * b[i];
}
inline void ConvertInt32ToFloatScaled(float* out, const int32_t* in, int count, float scale) {
    for (int i = 0; i < count; ++i) out[i] = static_cast<float>(in[i]) * scale;
}
