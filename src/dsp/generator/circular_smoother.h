#pragma once

class TwRealFFT;

/// Smooths one period of a signal with a bell curve, around its ends as well.
class TwCircularSmoother {
public:
    static constexpr int PeriodLength = 8192;
    static constexpr double MaxWidth = 256.0;

    TwCircularSmoother() { SetWidth(1.0); }

    /// In samples, from 1 to `MaxWidth`.
    void SetWidth(double width);
    /// `fft` is of the period's length.
    void Apply(float* period, TwRealFFT& fft);

private:
    double width_ = 0.0;
    float kernel_[PeriodLength]; // its middle at 0; later its spectrum
    bool isSpectrum_ = false;
};
