#pragma once

#include "gui/core/control.h"

/// What the layouts of a control need, handed from one to the next.
struct TwLayoutNeeds {
    TwVector2DT<int> strip;                   // taken by strips along the sides
    TwVector2DT<int> inner;                   // what has to be left between them
    TwVector2DT<int> slackBefore, slackAfter; // spacing that only matters when something fills the middle

    /// A strip along a side takes that much of what is left.
    void TakeStrip(int axis, int thickness);
};

/// Places controls in the client area of their parent. A control has a list of layouts; each places its own
/// controls in what the one before left over, and `TwControl::SetClientControl` fills the rest.
///
/// Made with `new` for the control that owns it. Controls belong to their parent, not to the layout, and
/// leave it when they go. The ones that there are: side_layout.h, grid_layout.h, corner_layout.h.
class TwLayout : public TwObject {
public:
    /// How much room a control takes, with its layout borders.
    enum class Measure { Current, Minimal };

    /// Without an owner it is a part of something else.
    explicit TwLayout(TwControl* owner);
    ~TwLayout() override;
    TwLayout(const TwLayout&) = delete;
    TwLayout& operator=(const TwLayout&) = delete;

    /// At the next free place. A control leaves the layout in which it was.
    virtual void AppendControl(TwControl* control);
    virtual void ReleaseControl(TwControl* control);
    const std::vector<TwControl*>& GetControls() const { return controls_; }

    // Windows described in XML: what an element says about the layout, and about a control that was appended.
    virtual void LoadFromXml(const TwXMLItem& element);
    virtual void LoadPlacementFromXml(TwControl* /*control*/, const TwXMLItem& /*element*/) {}

    /// Places the controls inside of `area` and returns what is left.
    virtual TwRect Arrange(TwControl& owner, TwRect area) = 0;
    virtual void AddNeeds(TwControl& owner, TwLayoutNeeds& needs, Measure measure) = 0;
    /// Which ways more room is of use: 1 across, 2 down.
    virtual uint8_t GetPlasticity() const;

    /// By the control's alignment and its share in both directions.
    static void PlaceControl(TwControl& control, const TwRect& cell);

    int layoutSpace = 0;                    // besides that of the style
    TwVector2DT<int> defaultBorder{-1, -1}; // given to the controls that come, unless negative

protected:
    void AddControl(TwControl* control);
    int GetSpacing() const;
    /// A missing attribute gives `value`.
    static int ReadNumber(const TwXMLItem& element, const char* name, int value);

    // Layouts treat both directions alike: axis 0 runs across, axis 1 down.
    static int& Along(TwVector2DT<int>& vector, int axis) { return axis ? vector.y : vector.x; }
    static int Along(const TwVector2DT<int>& vector, int axis) { return axis ? vector.y : vector.x; }
    static int& First(TwRect& rect, int axis) { return axis ? rect.top : rect.left; }
    static int& Last(TwRect& rect, int axis) { return axis ? rect.bottom : rect.right; }
    static int GetLength(const TwRect& rect, int axis) { return axis ? rect.GetHeight() : rect.GetWidth(); }

    /// With its layout borders.
    static int Measured(const TwControl& control, int axis, Measure measure);
    /// Of a plastic control: the length along the axis that goes with a length across it.
    static int GetPlasticLength(TwControl& control, int axis, int across) {
        return control.ComputeFrameExtent(axis == 0, across);
    }
    static void SetLength(TwControl& control, int axis, int length) { Along(control.size_, axis) = length; }
    /// A collapsed control keeps its height, whatever its share.
    static bool IsStretched(const TwControl& control, int axis) {
        return Along(control.layoutRatio, axis) != 0 && !(axis == 1 && control.IsCollapsed());
    }

    std::vector<TwControl*> controls_;
};
