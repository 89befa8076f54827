#pragma once

#include "gui/core/side_layout.h"

/// Controls along the four edges and in the corners, as scroll bars lie around what they scroll. The middle
/// is left for others.
class TwLayoutCorner : public TwLayout {
public:
    enum Edge { Left, Right, Top, Bottom };
    enum Corner { TopLeft, TopRight, BottomLeft, BottomRight };

    explicit TwLayoutCorner(TwControl* owner) : TwLayout(owner) {}

    /// Does nothing without an edge.
    void AppendControl(TwControl*) override {}
    void AppendControl(TwControl* control, Edge edge) { edges_[edge].AppendControl(control); }
    /// In place of the one that is there.
    void SetControl(TwControl* control, Corner corner);
    void ReleaseControl(TwControl* control) override;
    /// Puts it where the element says, and throws when that is nowhere.
    void LoadPlacementFromXml(TwControl* control, const TwXMLItem& element) override;

    TwRect Arrange(TwControl& owner, TwRect area) override;
    void AddNeeds(TwControl& owner, TwLayoutNeeds& needs, Measure measure) override;
    uint8_t GetPlasticity() const override;

private:
    struct Sizes {
        int edges[4] = {};
        TwVector2DT<int> inner;
    };
    Sizes MeasureEdges(TwControl& owner);

    TwLayoutClient edges_[4]{{nullptr, 1}, {nullptr, 1}, {nullptr, 0}, {nullptr, 0}};
    TwControl* corners_[4] = {};
};

/// One place for all its controls, of which one is shown.
class TwLayoutSwitch : public TwLayout {
public:
    using TwLayout::TwLayout;

    /// Null hides them all.
    void ShowOnly(TwControl* control, bool relayout = true);

    TwRect Arrange(TwControl& owner, TwRect area) override;
    void AddNeeds(TwControl& owner, TwLayoutNeeds& needs, Measure measure) override;
    uint8_t GetPlasticity() const override;
};

/// Margins without controls.
class TwLayoutOccupyBorder : public TwLayout {
public:
    TwLayoutOccupyBorder(TwControl* owner, int left, int top, int right, int bottom)
        : TwLayout(owner), left_(left), top_(top), right_(right), bottom_(bottom) {}

    /// Throws.
    void AppendControl(TwControl* control) override;
    void LoadFromXml(const TwXMLItem& element) override;

    TwRect Arrange(TwControl& owner, TwRect area) override;
    void AddNeeds(TwControl& owner, TwLayoutNeeds& needs, Measure measure) override;

private:
    int left_, top_, right_, bottom_;
};
