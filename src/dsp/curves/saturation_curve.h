#pragma once

/// The transfer curve of a wave-shaper: linear up to the knee `amount`, bent above it by one of seven shapes,
/// and scaled so that 1 comes out as 1.
class SaturationCurve {
public:
    /// Types: 0 sine, 1 cubic, 2 parabola, 3 rational, 4 hyperbolic tangent, 5 its approximation, 6 arc
    /// tangent. Any other one is a straight line.
    void Setup(int type, double amount);

    /// Odd: negative inputs mirror positive ones.
    double operator()(double x) const;

private:
    double Bend(double x) const;

    int type_ = -1;
    double amount_ = 0.0;
    double normalizer_ = 1.0;
    double inputScale_ = 1.0, outputScale_ = 1.0;
};
