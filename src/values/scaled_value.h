#pragma once

#include "core/shared.h"
#include "values/value.h"

#include <cmath>
#include <memory>

/// Another value on a bent scale: the lower half of a knob's way covers only a quarter of the range, or a
/// sixteenth for the fourth power. All else is up to the value inside.
template<int Power> class TwValueScalePower : public TwValue {
public:
    explicit TwValueScalePower(std::unique_ptr<TwValue> inner) : inner_(std::move(inner)) {}
    /// The value stays the caller's.
    explicit TwValueScalePower(TwValue& inner) : inner_(TwOwnedPtr<TwValue>::Borrow(&inner)) {}

    TwString ToText() const override { return inner_->ToText(); }
    void FromText(const TwString& text) override { inner_->FromText(text); }
    bool SetDefault() override { return inner_->SetDefault(); }
    void Save(TwXMLItem& item) const override { inner_->Save(item); }
    void Load(const TwXMLItem& item) override { inner_->Load(item); }
    void LoadDefinition(const TwXMLItem& item) override { inner_->LoadDefinition(item); }

    const TwCharFilter& GetCharFilter() const override { return inner_->GetCharFilter(); }
    TwString FormatValue() const override { return inner_->GetDisplayText(); }
    TwString FormatAt(double position) const override { return inner_->FormatAt(std::pow(position, Power)); }
    TwString FormatStep(int index) const override { return inner_->FormatStep(index); }
    bool ParseText(const TwString& text) override { return inner_->SetFromText(text); }

    void Clamp() override { inner_->Clamp(); }
    bool Step(int direction, int speed) override { return inner_->Step(direction, speed); }
    bool Increment(int count) override { return IncrementNormalized(count); }
    double GetNormalized() const override { return std::pow(inner_->GetNormalized(), 1.0 / Power); }
    bool SetNormalized(double position) override { return inner_->SetNormalized(std::pow(position, Power)); }
    int GetStepCount() const override { return inner_->GetStepCount(); }
    bool SetStep(int index) override { return inner_->SetStep(index); }

private:
    TwOwnedPtr<TwValue> inner_;
};

using TwValueScaleSqr = TwValueScalePower<2>;
