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
    if (!isMove) last_.reset();
    if (count < 1 || !(isLeft || isRight)) return false;
    const TwPlotTransform transform = GetTransform(editor, count);
    if (!AreVisible(transform)) return false;

    const TwVector2DT<int> point = editor.ToControl(event);
    const TwVector2DT<double> to{transform.x.ToValue(point.x), transform.y.ToValue(point.y)};
    const int bar = int(to.x);
    if (bar < 0 || bar >= count) {
        last_.reset();
        return true;
    }
    // A fast mouse is seen only here and there: the bars that it has passed get what lies on its way.
    const TwVector2DT<double> from = last_.value_or(to);
    const int before = std::min(int(from.x), count - 1), steps = std::abs(bar - before);
    for (int left = std::max(steps - 1, 0); left >= 0; --left) {
        const int i = bar < before ? bar + left : bar - left;
        const double value = TwInterval{to.y, from.y}.At(steps ? double(left) / steps : 0);
        setValue(i, isLeft ? std::clamp(value, values.from, values.to) : baseValue);
        OnBarChanged.Post(&editor.GetGui().events, {{nullptr, this}, i});
    }
    last_ = to;
    const TwRect& plot = editor.GetPlot();
    const auto [first, last] = std::minmax({before, bar});
    editor.Invalidate({transform.x.ToInner(first), plot.top, transform.x.ToInner(last + 1), plot.bottom});
    return true;
}
