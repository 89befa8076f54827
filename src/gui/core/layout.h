#pragma once

#include "gui/core/control.h"

/// What the layouts of a control need, handed from one to the next.
struct TwLayoutNeeds {
    TwVector2DT<int> strip;                   // taken by strips along the sides
    TwVector2DT<int> inner;                   // what has to be left between them
    TwVector2DT<int> slackBefore, slackAfter; // spacing that only matters when something fills the middle
};

/// Places controls in the client area of their parent. A control has a list of layouts; each places its own
/// controls in what the one before left over, and `TwControl::SetClientControl` fills the rest.
///
/// Made with `new` for the control that owns it. Controls belong to their parent, not to the layout, and
/// leave it when they go.
class TwLayout : public TwObject {
public:
    /// How much room a control takes, with its layout borders.
    enum class Measure { Current, Minimal };

    explicit TwLayout(TwControl* owner);
    ~TwLayout() override;
    TwLayout(const TwLayout&) = delete;
    TwLayout& operator=(const TwLayout&) = delete;

    /// At the next free place. A control leaves the layout in which it was.
    virtual void AppendControl(TwControl* control);
    virtual void ReleaseControl(TwControl* control);
    const std::vector<TwControl*>& GetControls() const { return controls_; }

    /// Places the controls inside of `area` and returns what is left.
    virtual TwRect Arrange(TwControl& owner, TwRect area) = 0;
    virtual void AddNeeds(TwControl& owner, TwLayoutNeeds& needs, Measure measure) = 0;
    /// Which ways more room is of use: 1 across, 2 down.
    virtual uint8_t GetPlasticity() const = 0;

    int layoutSpace = 0;                    // besides that of the style
    TwVector2DT<int> defaultBorder{-1, -1}; // given to the controls that come, unless negative

protected:
    void AddControl(TwControl* control);
    /// By the control's alignment and its share in both directions.
    static void PlaceControl(TwControl& control, const TwRect& cell);
    static TwVector2DT<int> GetSize(const TwControl& control, Measure measure);
    int GetSpacing() const;

    std::vector<TwControl*> controls_;
};
