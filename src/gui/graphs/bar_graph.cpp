#include "gui/graphs/bar_graph.h"

#include "gui/raster/shades.h"

void TwBarGraph::Draw(const TwGraphEditor& editor, TwDrawer& drawer) {
    const int count = GetCount();
    const TwPlotTransform transform = GetTransform(editor, count);
    if (count < 1 || !AreVisible(transform)) return;
    const TwRect& plot = editor.GetPlot();
    const TwDrawerClipGuard clip(drawer, plot);
    const TwColor line = GetColor(drawer);
    const int base = transform.y.ToInner(baseValue);
    for (int i = 0; i < count; ++i) {
        const int row = transform.y.ToInner(getValue(i));
        const TwRect bar{transform.x.ToInner(i), std::max(std::min(row, base), plot.top),
                         transform.x.ToInner(i + 1) - 1, std::min(std::max(row, base), plot.bottom)};
        if (bar.Intersect(clip.Saved()).IsEmpty()) continue;
        drawer.FillRectangle(bar, Fade(line, i % 2 ? 80 : 100), TwColorOp::Alphablend);
        if (interactive) drawer.Rectangle(bar, line, TwColorOp::Alphablend);
    }
}

bool TwBarGraph::OnMouseEvent(TwGraphEditor& editor, const TwSystemEvent& event) {
    const bool isMove = event.type == TwSystemEvent::MouseMove && editor.HasMouseCapture();
    const bool isLeft =
        event.type == TwSystemEvent::LeftDown || (isMove && event.state & TwSystemEvent::LeftButton);
    const bool isRight =
        event.type == TwSystemEvent::RightDown || (isMove && event.state & TwSystemEvent::RightButton);
    const int count = GetCount();
    if (count < 1 || !(isLeft || isRight)) return false;
    const TwPlotTransform transform = GetTransform(editor, count);
    if (!AreVisible(transform)) return false;

    const TwVector2DT<int> point = editor.ToControl(event);
    const int i = int(transform.x.ToValue(point.x));
    if (i < 0 || i >= count) return true;
    const double value = std::clamp(transform.y.ToValue(point.y), values.from, values.to);
    setValue(i, isLeft ? value : baseValue);
    OnBarChanged.Post(&editor.GetGui().events, {{nullptr, this}, i});
    const TwRect& plot = editor.GetPlot();
    editor.Invalidate({transform.x.ToInner(i), plot.top, transform.x.ToInner(i + 1), plot.bottom});
    return true;
}
