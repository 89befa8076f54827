#pragma once

class TwRealFFT;

/// Smooths one period of a signal with a bell curve, around its ends as well.
class TwCircularSmoother {
public:
    static constexpr int PeriodLength = 8192;
    static constexpr double MaxWidth = 256.0;

    TwCircularSmoother() { SetWidth(1.0); }

    /// In samples, up to `MaxWidth`. As long as it is the same after rounding up, nothing changes.
    void SetWidth(double width);
    /// `fft` is of the period's length.
    void Apply(float* period, TwRealFFT& fft);

private:
    int radius_ = 0;
    float kernel_[PeriodLength]; // its middle at 0; later its spectrum
    bool isSpectrum_ = false;
};
