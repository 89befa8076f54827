#pragma once

#include "gui/core/layout.h"

/// Controls in a row. What is left of its length is shared among those that have a layout ratio.
class TwLayoutSideBase : public TwLayout {
public:
    void LoadPlacementFromXml(TwControl* control, const TwXMLItem& element) override {
        control->layoutGap = ReadNumber(element, "space", control->layoutGap);
    }

protected:
    TwLayoutSideBase(TwControl* owner, int axis) : TwLayout(owner), axis_(axis) {}

    bool IsAnyVisible() const;
    /// The largest of the visible controls, across the row.
    int GetThickness(Measure measure) const;
    struct Sums {
        int weight = 0;
        int fixed = 0;   // what does not stretch, with the gaps and the spacing
        int plastic = 0; // of plastic controls that stretch
    };
    Sums MeasureRow(int thickness, Measure measure) const;
    /// Gives every control that stretches at least its size.
    int GetMinimalLength(const Sums& sums, Measure measure) const;
    void PlaceRow(TwRect row, const Sums& sums);

    const int axis_; // along the row
};

/// A row along one side.
class TwLayoutSide : public TwLayoutSideBase {
public:
    enum Side { Left, Top, Right, Bottom };
    TwLayoutSide(TwControl* owner, Side side)
        : TwLayoutSideBase(owner, side == Left || side == Right), side_(side) {}

    TwRect Arrange(TwControl& owner, TwRect area) override;
    void AddNeeds(TwControl& owner, TwLayoutNeeds& needs, Measure measure) override;
    uint8_t GetPlasticity() const override { return TwLayout::GetPlasticity() & (1 << axis_); }

private:
    bool IsAtStart() const { return side_ == Left || side_ == Top; }
    void AdaptPlasticControl(int length);

    const Side side_;
};

struct TwLayoutLeft : TwLayoutSide {
    explicit TwLayoutLeft(TwControl* owner) : TwLayoutSide(owner, Left) {}
};
struct TwLayoutTop : TwLayoutSide {
    explicit TwLayoutTop(TwControl* owner) : TwLayoutSide(owner, Top) {}
};
struct TwLayoutRight : TwLayoutSide {
    explicit TwLayoutRight(TwControl* owner) : TwLayoutSide(owner, Right) {}
};
struct TwLayoutBottom : TwLayoutSide {
    explicit TwLayoutBottom(TwControl* owner) : TwLayoutSide(owner, Bottom) {}
};

/// A row that fills all there is. Nothing is left for layouts after it.
class TwLayoutClient : public TwLayoutSideBase {
public:
    TwLayoutClient(TwControl* owner, int axis) : TwLayoutSideBase(owner, axis) {}

    TwRect Arrange(TwControl& owner, TwRect area) override;
    void AddNeeds(TwControl& owner, TwLayoutNeeds& needs, Measure measure) override;
};

struct TwLayoutHorizontal : TwLayoutClient {
    explicit TwLayoutHorizontal(TwControl* owner) : TwLayoutClient(owner, 0) {}
};
struct TwLayoutVertical : TwLayoutClient {
    explicit TwLayoutVertical(TwControl* owner) : TwLayoutClient(owner, 1) {}
};
