#include "dsp/curves/saturation_curve.h"

#include <cmath>

void SaturationCurve::Setup(int type, double amount) {
    // Each shape leaves 0 with the slope 1.
    static constexpr double inputScales[] = {
        1.5707963267948966, 1.1941918983186133, 1.0, 1.0, 3.141592653589793, 3.0, 6.283185307179586};
    static constexpr double outputScales[] = {
        0.6366197723675814, 0.837386354243376,  0.5, 1.0, 0.3183098861837907,
        0.3333333333333333, 0.15915494309189535};
    type_ = type;
    amount_ = amount;
    inputScale_ = amount == 1.0 ? 1.0 : 1.0 / (1.0 - amount);
    outputScale_ = 1.0 - amount;
    if (type >= 0 && type <= 6) {
        inputScale_ *= inputScales[type];
        outputScale_ *= outputScales[type];
    }
    normalizer_ = 1.0 / (Bend(1.0 - amount) + amount);
}

double SaturationCurve::operator()(double x) const {
    const double m = std::fabs(x);
    const double y = m >= 1.0 ? 1.0 : (m < amount_ ? m : Bend(m - amount_) + amount_) * normalizer_;
    return std::copysign(y, x);
}

double SaturationCurve::Bend(double x) const {
    const double t = x * inputScale_;
    switch (type_) {
    case 0: return std::sin(t) * outputScale_;
    case 1: return (t - 0.15 * t * t - 0.15 * t * t * t) * outputScale_;
    case 2: return (1 - (t - 1) * (t - 1)) * outputScale_;
    case 3: return x / (t * t + 1);
    case 4: return std::tanh(t) * outputScale_;
    case 5: return t * (t * t + 27) / (9 * t * t + 27) * outputScale_;
    case 6: return std::atan(t) * outputScale_;
    default: return x;
    }
}
