#include "gui/controls/gradient_panel.h"

TwPanelGradient::TwPanelGradient(TwControl* parent, const TwString& name, TwContent content)
    : TwStatic(parent, name, std::move(content)) {
    SetControlType(TwControlType::NoBackground);
    layoutRatio = {100, 100};
}

void TwPanelGradient::Paint(TwDrawer& drawer) {
    const auto getColor = [&](const Shade& shade) {
        if (shade.color.alpha) return shade.color;
        TwColor color = drawer.GetStdColor(shade.standardColor);
        for (uint8_t* channel : {&color.blue, &color.green, &color.red})
            *channel = uint8_t(std::clamp(*channel * shade.brightness, 0.0f, 255.0f));
        return color;
    };
    TwRect rect = GetFullClientRect();
    // Each line leaves less room for the next one.
    const auto drawLine = [&](const std::optional<Shade>& shade, const TwRect& line, int& edge, int step) {
        if (!shade) return;
        drawer.FillRectangle(line, getColor(*shade));
        edge += step;
    };
    drawLine(leftLine, {rect.left, rect.top, rect.left, rect.bottom}, rect.left, 1);
    drawLine(topLine, {rect.left, rect.top, rect.right, rect.top}, rect.top, 1);
    drawLine(rightLine, {rect.right, rect.top, rect.right, rect.bottom}, rect.right, -1);
    drawLine(bottomLine, {rect.left, rect.bottom, rect.right, rect.bottom}, rect.bottom, -1);

    TwColor from = getColor(top), to = getColor(bottom);
    from.alpha = to.alpha = 255;
    drawer.FillRectangleGradient(rect, from, to, TwDrawer::TopToBottom);
    TwStatic::Paint(drawer);
}

bool TwPanelGradient::OnSystemEvent(const TwSystemEvent& event) {
    if (event.type != TwSystemEvent::LeftDown) return TwStatic::OnSystemEvent(event);
    PostNotify();
    return false;
}

TwStdCursor TwPanelGradient::GetCursorAt(TwVector2DT<int> point, const TwCursorImage*& image) {
    return passive ? TwStatic::GetCursorAt(point, image) : TwStdCursor::Link;
}
