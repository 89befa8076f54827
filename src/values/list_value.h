#pragma once

#include "values/enum.h"
#include "values/value.h"

class TwStringList;

/// One of several names, held as its number. An unknown text changes nothing.
///
/// The names stay the caller's and must outlive the value.
class TwValueList : public TwValue {
public:
    TwValueList(const TwLinkedValue<int>& storage, const char* const* names, int count);
    template<size_t Count> TwValueList(const TwLinkedValue<int>& storage, const char* const (&names)[Count])
        : TwValueList(storage, names, Count) {}
    TwValueList(const TwLinkedValue<int>& storage, const TwStringList& names);

    TwLinkedValue<int> value;
    int defaultValue;

    TwString ToText() const override { return FormatValue(); }
    void FromText(const TwString& text) override { ParseText(text); }
    bool SetDefault() override { return Store(defaultValue); }
    const TwCharFilter& GetCharFilter() const override { return TwCharFilter::AllFilter; }
    TwString FormatValue() const override { return FormatStep(value.Get()); }
    TwString FormatAt(double position) const override { return FormatStep(StepAt(position)); }
    /// Empty for a number without name.
    TwString FormatStep(int index) const override;
    bool ParseText(const TwString& text) override;
    void Clamp() override;
    bool Step(int direction, int speed) override;
    bool Increment(int count) override { return Step(count, 0); }
    double GetNormalized() const override;
    bool SetNormalized(double position) override;
    int GetStepCount() const override { return count_; }
    /// Does not clamp.
    bool SetStep(int index) override;

private:
    int StepAt(double position) const;
    bool Store(int index);

    const char* const* literals_ = nullptr;
    const TwStringList* strings_ = nullptr;
    int count_;
};

/// An enumerator, held as its number and stored as its identifier. Unknown texts mean what the vocabulary
/// says.
class TwValueEnum : public TwValueList {
public:
    explicit TwValueEnum(const TwVocabulary& vocabulary, const TwLinkedValue<int>& storage = 0)
        : TwValueList(storage, vocabulary.names, vocabulary.count), vocabulary_(vocabulary) {}

    TwString ToText() const override { return GetDisplayText(); }
    void FromText(const TwString& text) override { SetFromText(text); }
    void LoadDefinition(const TwXMLItem& item) override;
    bool ParseText(const TwString& text) override { return SetStep(ParseEnum(vocabulary_, text)); }

private:
    const TwVocabulary& vocabulary_;
};
