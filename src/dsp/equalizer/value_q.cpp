#include "dsp/equalizer/value_q.h"

#include "core/formatter.h"
#include "dsp/equalizer/band_point.h"

#include <algorithm>

TwString TwValueQ::Format(double norm) const { return ::Format("{0;.2}", BandPoint::QFromNorm(norm)); }

std::optional<double> TwValueQ::Parse(const TwString& text) const {
    const std::optional<double> q = TwNumberFormat::FindDouble(text);
    return q ? std::optional(std::min(BandPoint::NormFromQ(*q), 1.0)) : std::nullopt;
}
