#pragma once

#include "values/parameter_text.h"

/// Shows a band's width, from 0 to 1, as its Q.
class TwValueQ final : public TwParameterText {
public:
    TwString Format(double norm) const override;
    std::optional<double> Parse(const TwString& text) const override;
};
