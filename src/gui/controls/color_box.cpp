#include "gui/controls/color_box.h"

#include "gui/raster/shades.h"

TwColorBox::TwColorBox(TwControl* parent, const TwString& name)
    : TwColorBox(parent, name, TextContent({}), true) {}

TwColorBox::TwColorBox(TwControl* parent, const TwString& name, TwContent content, bool takesShare)
    : TwControlContent(parent, name, std::move(content)) {
    tabStop = false;
    passive = true;
    if (!takesShare) layoutRatio.x = 0;
    SetControlType(TwControlType::NoBackground);
    SetDefaultSize();
}

TwVector2DT<int> TwColorBox::GetContentMinimalSize() {
    if (IsBlank(*GetContent())) return {1, 1};
    return TwControlContent::GetContentMinimalSize();
}

void TwColorBox::Paint(TwDrawer& drawer) {
    const TwRect rect = GetClientRect().Grow(-inset);
    TwColor fill = color.alpha ? color : drawer.GetStdColor(standardColor);
    fill = Fade(Fade(fill, opacity), drawer.GetControlAlpha());
    if (cornerRadius > 0)
        drawer.FillRoundRectangle(rect, cornerRadius, fill);
    else
        drawer.FillRectangle(rect, fill);
    if (!IsBlank(*GetContent())) TwControlContent::Paint(drawer);
}
