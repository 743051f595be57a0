/*
 * Holds regions as rectangles in rows, from top to bottom and from left to right, where the
 * rectangles of a row share top and bottom. Union, intersection and difference walk down both
 * operands in strips, merge the runs of each strip with merge_rows and pass the edges to
 * append_region_row. Since combine builds a new region, `out` may be one of the operands. Many
 * functions compare bounds before they look at rectangles, so the bounds must be kept in step with
 * them.
 */
#include "platform/drawing/region.h"

#include <climits>

namespace canvora {

void mtb_rect_region(Region& region, const Rect& rect)
{
    region = mtb_empty_rect(rect) ? Region() : Region{rect, {rect}};
}

void mtb_set_rect_region(Region& region, int left, int top, int right, int bottom)
{
    mtb_rect_region(region, make_rect(top, left, bottom, right));
}

// The rectangles from `first` on that share one row.
static std::span<const Rect> row_from(const Region& region, size_t first)
{
    // A `first` at the end of the list gives an empty row, which combine relies on once an operand
    // is used up.
    size_t end = first;
    while (end < region.rects.size() && region.rects[end].top == region.rects[first].top)
        ++end;
    return std::span(region.rects).subspan(first, end - first);
}

// Edges come in pairs of left and right, in rising order, and rows must be added from top to
// bottom.
void append_region_row(Region& region, int top, int bottom, std::span<const int16_t> edges)
{
    if (top >= bottom || edges.size() < 2)
        return;
    std::vector<Rect>& rects = region.rects;
    size_t above = rects.size();
    while (above > 0 && rects[above - 1].top == rects.back().top)
        --above;
    // A row with the same runs directly below the last one extends it: 0 to 5 and 5 to 9 with
    // equal edges become a single row from 0 to 9.
    bool same = rects.size() - above == edges.size() / 2 && rects.back().bottom == top;
    for (size_t i = 0; same && i < edges.size() / 2; ++i)
        same = rects[above + i].left == edges[2 * i] && rects[above + i].right == edges[2 * i + 1];
    if (same) {
        for (size_t i = above; i < rects.size(); ++i)
            rects[i].bottom = to_coordinate(bottom);
    } else {
        for (size_t i = 0; i + 1 < edges.size(); i += 2)
            rects.push_back({to_coordinate(top), edges[i], to_coordinate(bottom), edges[i + 1]});
    }
    mtb_union_rect(region.bounds, make_rect(top, edges.front(), bottom, edges[edges.size() / 2 * 2 - 1]),
                   region.bounds);
}

// The edges of the runs where `keep` holds, given whether each operand covers the place.
template <class Keep>
static void merge_rows(std::span<const Rect> a, std::span<const Rect> b, Keep keep, std::vector<int16_t>& edges)
{
    // Numbers the edges of a row as left, right, left and so on. INT_MAX stands for the end,
    // beyond any real coordinate.
    const auto edge = [](std::span<const Rect> row, size_t i) {
        return i / 2 >= row.size() ? INT_MAX : i % 2 ? row[i / 2].right : row[i / 2].left;
    };
    edges.clear();
    size_t passed_a = 0, passed_b = 0;      // edges to the left: an odd number means inside
    for (;;) {
        const int h = std::min(edge(a, passed_a), edge(b, passed_b));
        if (h == INT_MAX)
            return;
        passed_a += edge(a, passed_a) == h;
        passed_b += edge(b, passed_b) == h;
        // An edge is written just where the result changes. Intersecting 0 to 10 with 5 to 15
        // gives 5 and 10; the union of 0 to 5 and 5 to 10 has no edge at 5. `keep` must be false
        // outside both, or the last run would stay open.
        if (keep(passed_a % 2 == 1, passed_b % 2 == 1) != (edges.size() % 2 == 1))
            edges.push_back(int16_t(h));
    }
}

template <class Keep>
static Region combine(const Region& a, const Region& b, Keep keep)
{
    Region out;
    std::vector<int16_t> edges;
    size_t next_a = 0, next_b = 0;
    // Rows from 0 to 10 and 5 to 15 are handled as the strips 0 to 5, 5 to 10 and 10 to 15, within
    // which neither operand changes.
    int top = std::min(a.bounds.top, b.bounds.top);
    while (next_a < a.rects.size() || next_b < b.rects.size()) {
        std::span<const Rect> row_a = row_from(a, next_a), row_b = row_from(b, next_b);
        // A row that begins further down only limits this one.
        int bottom = INT_MAX;
        for (std::span<const Rect>* row : {&row_a, &row_b}) {
            if (row->empty())
                continue;
            const bool begun = row->front().top <= top;
            bottom = std::min<int>(bottom, begun ? row->front().bottom : row->front().top);
            if (!begun)
                *row = {};
        }
        merge_rows(row_a, row_b, keep, edges);
        append_region_row(out, top, bottom, edges);
        // A row is passed when the strip reaches its bottom; until then the rest of it takes part
        // in the next strip.
        if (!row_a.empty() && row_a.front().bottom == bottom)
            next_a += row_a.size();
        if (!row_b.empty() && row_b.front().bottom == bottom)
            next_b += row_b.size();
        top = bottom;
    }
    return out;
}

// A region of one rectangle fills its bounds, so comparing bounds is enough to show that it covers
// `rect`. This spares union and intersection the full walk.
static bool is_rect_around(const Region& region, const Rect& rect)
{
    const Rect& r = region.bounds;
    return region.rects.size() == 1 && r.top <= rect.top && r.left <= rect.left && r.bottom >= rect.bottom &&
           r.right >= rect.right;
}

void mtb_union_region(const Region& a, const Region& b, Region& out)
{
    if (b.rects.empty() || is_rect_around(a, b.bounds))
        out = a;
    else if (a.rects.empty() || is_rect_around(b, a.bounds))
        out = b;
    else
        out = combine(a, b, [](bool in_a, bool in_b) { return in_a || in_b; });
}

void mtb_intersect_region(const Region& a, const Region& b, Region& out)
{
    Rect common;
    if (!mtb_intersect_rect(a.bounds, b.bounds, common))
        out = {};
    else if (is_rect_around(a, b.bounds))
        out = b;
    else if (is_rect_around(b, a.bounds))
        out = a;
    else
        out = combine(a, b, [](bool in_a, bool in_b) { return in_a && in_b; });
}

void mtb_difference_region(const Region& a, const Region& b, Region& out)
{
    Rect common;
    if (!mtb_intersect_rect(a.bounds, b.bounds, common))
        out = a;
    else
        out = combine(a, b, [](bool in_a, bool in_b) { return in_a && !in_b; });
}

void mtb_offset_region(Region& region, int dh, int dv)
{
    const auto moved = [&](const Rect& r) {
        return make_rect(r.top + dv, r.left + dh, r.bottom + dv, r.right + dh);
    };
    region.bounds = moved(region.bounds);
    for (Rect& rect : region.rects)
        rect = moved(rect);
    // What was pushed over the edge of the coordinates is gone.
    std::erase_if(region.rects, mtb_empty_rect);
    // An empty region must not keep old bounds, since they would still seem to meet other regions.
    if (region.rects.empty())
        region.bounds = {};
}

bool mtb_empty_region(const Region& region)
{
    return region.rects.empty();
}

bool mtb_point_in_region(Point point, const Region& region)
{
    return mtb_rect_in_region(make_rect(point.v, point.h, point.v + 1, point.h + 1), region);
}

// True as soon as some part of `rect` is covered; it need not lie inside as a whole.
bool mtb_rect_in_region(const Rect& rect, const Region& region)
{
    Rect common;
    if (!mtb_intersect_rect(rect, region.bounds, common))
        return false;
    const auto above = [&](const Rect& r) { return r.bottom <= rect.top; };
    // Rows are sorted, so those that end above `rect` come first and a binary search can skip
    // them. The walk stops at the first row that begins below it.
    for (auto r = std::partition_point(region.rects.begin(), region.rects.end(), above);
         r != region.rects.end() && r->top < rect.bottom; ++r) {
        if (r->left < rect.right && r->right > rect.left)
            return true;
    }
    return false;
}

}  // namespace canvora
