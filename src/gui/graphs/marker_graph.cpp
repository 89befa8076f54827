#include "gui/graphs/marker_graph.h"

#include "gui/raster/shades.h"

void TwMarkerGraph::Draw(const TwGraphEditor& editor, TwDrawer& drawer) {
    if (!value) return;
    const TwRect& plot = editor.GetPlot();
    const int x = GetAxis(editor).ToNearest(GetShare());
    const TwColor line = Fade(GetColor(drawer), 120);
    const auto draw = [&](int column, TwColor color) {
        if (column >= plot.left && column <= plot.right)
            drawer.FillRectangle({column, plot.top, column, plot.bottom}, color);
    };
    draw(x, line);
    if (!isHighlighted) return;
    draw(x - 1, Fade(line, 128));
    draw(x + 1, Fade(line, 128));
}

bool TwMarkerGraph::OnMouseEvent(TwGraphEditor& editor, const TwSystemEvent& event) {
    const int x = editor.ToControl(event).x;
    switch (event.type) {
    case TwSystemEvent::LeftDown: return isDragged_ = IsNear(editor, x);
    case TwSystemEvent::LeftUp: return std::exchange(isDragged_, false);
    case TwSystemEvent::MouseMove:
        if (!isDragged_ || !value) return false;
        *value = values.At(std::clamp(GetAxis(editor).ToValue(x), 0.0, 1.0));
        editor.InvalidateGraph(*this);
        OnChanged.Post(&editor.GetGui().events, {{nullptr, this}});
        return true;
    case TwSystemEvent::MouseLeave:
    case TwSystemEvent::Hidden: isDragged_ = false; return false;
    default: return false;
    }
}

std::optional<TwStdCursor> TwMarkerGraph::GetCursor(const TwGraphEditor& editor,
                                                    TwVector2DT<int> point) const {
    if (isDragged_ || IsNear(editor, point.x)) return TwStdCursor::ArrowLeftRight;
    return {};
}

TwGraph::Info TwMarkerGraph::GetInfo(const TwGraphEditor& editor) const {
    return isDragged_ && value ? Info{editor.FormatX(*value), {}} : Info{};
}
