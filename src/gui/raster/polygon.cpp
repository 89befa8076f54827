#include "gui/raster/brush.h"
#include "gui/raster/shapes.h"

#include <vector>

namespace {

// One side of the outline that is not horizontal.
struct Edge {
    int x; // where it meets row y
    int y;
    int upperX, upperY, lowerX, lowerY;
    int direction; // -1 when the outline runs up the image here, else 1

    bool After(const Edge& other) const { return y != other.y ? y > other.y : x > other.x; }

    // Measured from the upper end each time, so that no error builds up.
    void StepDown() {
        ++y;
        x = upperX + int(int64_t(lowerX - upperX) * (y - upperY) / (lowerY - upperY));
    }
};

// The order of equal records decides how edges pair up where several meet, so it is fixed here rather than
// left to a library.
void SelectionSort(std::vector<Edge>& edges) {
    for (size_t end = edges.size(); end > 1; --end) {
        size_t last = 0;
        for (size_t i = 1; i < end; ++i)
            if (edges[i].After(edges[last])) last = i;
        std::swap(edges[last], edges[end - 1]);
    }
}

void SortByX(std::vector<Edge>& active) {
    for (size_t k = 1; k < active.size(); ++k)
        for (size_t i = k; i > 0 && active[i - 1].x > active[i].x; --i) std::swap(active[i - 1], active[i]);
}

// Pairs the edges that meet a row into spans. A span opens at an edge and closes at the first edge of another
// direction; vertices that only touch the row lie inside it. `image` is the whole image: where a span begins
// may depend on the one before it, seen or not.
void PaintRow(const RasterBrush& brush, const TwRect& image, const std::vector<Edge>& e, int y) {
    const int n = int(e.size());
    int cursor = image.left;
    for (int i = 0; i < n;) {
        const int direction = e[i].direction;
        cursor = std::max(cursor, e[i].x);
        int j = i + 1;
        while (j < n - 1) {
            if (j < n - 2 && e[j].x == e[j + 1].x && e[j].direction != e[j + 1].direction)
                j += 2;
            else if (e[j].direction != direction)
                break;
            else
                ++j;
        }
        if (j < n - 2 && e[j].x != e[j - 1].x)
            while (j < n - 2 && e[j + 1].direction != direction) ++j;
        const int end = e[std::min(j, n - 1)].x;
        i = j + 1;
        if (cursor > image.right || end < image.left) continue;
        const int last = std::max(cursor, std::min(end, image.right));
        brush.Row(cursor, last, y);
        cursor = last + 1;
    }
}

} // namespace

void RasterFillPolygon(const TwPixels& target, std::span<const TwVector2DT<int>> points, TwColor color,
                       TwColorOp op) {
    // Rows are walked from the topmost point down, seen or not, so far-off points are brought nearer.
    const auto limited = [](TwVector2DT<int> p) {
        constexpr int far = 1 << 20;
        return TwVector2DT<int>{std::clamp(p.x, -far, far), std::clamp(p.y, -far, far)};
    };
    std::vector<Edge> edges;
    for (size_t k = 0; k < points.size(); ++k) {
        const auto p = limited(points[k ? k - 1 : points.size() - 1]), q = limited(points[k]);
        const auto& upper = p.y > q.y ? q : p;
        const auto& lower = p.y > q.y ? p : q;
        if (p.y != q.y)
            edges.push_back({upper.x, upper.y, upper.x, upper.y, lower.x, lower.y, p.y > q.y ? -1 : 1});
    }
    if (edges.empty()) return;
    SelectionSort(edges);

    const RasterBrush brush(target, color, op);
    std::vector<Edge> active;
    auto waiting = edges.begin();
    for (int y = edges.front().upperY; y <= brush.clip.bottom; ++y) {
        for (; waiting != edges.end() && waiting->upperY == y; ++waiting) active.push_back(*waiting);
        if (active.empty()) break;
        SortByX(active);
        if (y >= brush.clip.top) PaintRow(brush, target.Bounds(), active, y);
        std::erase_if(active, [](const Edge& edge) { return edge.y == edge.lowerY; });
        for (Edge& edge : active) edge.StepDown();
    }
}
