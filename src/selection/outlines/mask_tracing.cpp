#include "selection/outlines/mask_tracing.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "selection/outlines/closed_lines.h"
#include "selection/outlines/contour_cells.h"
#include "selection/outlines/frisket_tree.h"

#include <algorithm>
#include <deque>
#include <unordered_map>
#include <utility>
#include <vector>

namespace canvora {

namespace {

constexpr int16_t outline_name = 297, group_name = 302;

std::string numbered_name(int16_t format)
{
    static int count = 0;
    return fill_format(mtb_get_indexed_string(general_strings, format), {std::to_string(++count)});
}

void close_contour(std::vector<FixedPoint> points, Frisket& group)
{
    FixedRect bounds;
    for (const FixedPoint point : points)
        fixed_rect_add_point(point, bounds);
    const Fixed width = bounds.max.x - bounds.min.x, height = bounds.max.y - bounds.min.y;
    if (width < 2 * fixed_one && height < 2 * fixed_one && fixed_mul(width, height) < fixed_one)
        return;
    points.pop_back();
    simplify_closed_line(points, std::min(0.5, fixed_to_real(std::max(width, height)) / 8));    // small ones keep their shape
    if (points.empty())
        return;
    points.push_back(points.front());
    Frisket outline;
    outline.flags = frisket_active;
    outline.polygon = std::move(points);
    update_frisket_bounds(outline);
    outline.name = numbered_name(outline_name);
    group.children.push_back(std::move(outline));
}

// Joining segments.

// A line that is not closed yet. End 0 is its first point, end 1 its last.
struct Contour {
    std::deque<FixedPoint> points;
    int flipped = 0;                    // 1: `points` runs from the last to the first
    uint32_t sides[2] = {};             // the sides of cells where it ends

    void push(int end, FixedPoint point) { end ^ flipped ? points.push_back(point) : points.push_front(point); }
    FixedPoint pop(int end)
    {
        const FixedPoint point = end ^ flipped ? points.back() : points.front();
        end ^ flipped ? points.pop_back() : points.pop_front();
        return point;
    }
};

struct ContourEnd {
    int contour = -1, end = 0;
};

struct OpenContours {
    std::unordered_map<int, Contour> contours;          // younger ones have higher numbers
    std::unordered_map<uint32_t, ContourEnd> ends;      // by side
    int started = 0;

    ContourEnd take_end(uint32_t side)
    {
        const auto found = ends.extract(side);
        return found ? found.mapped() : ContourEnd{};
    }
    void set_end(ContourEnd end, uint32_t side)
    {
        contours[end.contour].sides[end.end] = side;
        ends[side] = end;
    }
};

// `grown` goes on with the points of `other`. Only those of the shorter one are moved.
void join_contours(Contour& grown, int end, Contour& other, int other_end)
{
    if (other.points.size() <= grown.points.size()) {
        while (!other.points.empty())
            grown.push(end, other.pop(other_end));
        return;
    }
    while (!grown.points.empty())
        other.push(other_end, grown.pop(end));
    grown.points.swap(other.points);
    grown.flipped = (1 - end) ^ other_end ^ other.flipped;
}

void add_contour_segment(OpenContours& open, ContourPoint a, ContourPoint b, Frisket& group)
{
    ContourEnd at_a = open.take_end(a.side), at_b = open.take_end(b.side);
    if (at_a.contour < 0 && at_b.contour < 0) {
        const int number = open.started++;
        open.contours[number].points = {a.at, b.at};
        open.set_end({number, 0}, a.side);
        open.set_end({number, 1}, b.side);
        return;
    }
    // The younger contour grows; one that closes grows at its first point.
    if (at_b.contour > at_a.contour || (at_b.contour == at_a.contour && at_b.end == 0)) {
        std::swap(a, b);
        std::swap(at_a, at_b);
    }
    Contour& grown = open.contours[at_a.contour];
    grown.push(at_a.end, b.at);
    if (at_b.contour < 0) {
        open.set_end(at_a, b.side);
        return;
    }
    if (at_b.contour == at_a.contour) {
        std::vector<FixedPoint> points(grown.points.begin(), grown.points.end());
        if (grown.flipped)
            std::ranges::reverse(points);
        close_contour(std::move(points), group);
    } else {
        Contour& other = open.contours[at_b.contour];
        join_contours(grown, at_a.end, other, at_b.end);
        open.set_end(at_a, other.sides[1 - at_b.end]);
    }
    open.contours.erase(at_b.contour);
}

}  // namespace

std::optional<Frisket> trace_mask_to_frisket(Picture& picture, const Rect& rect)
{
    remove_excluded_friskets(picture.selection.friskets);
    Rect area;
    if (!mtb_intersect_rect(rect, whole_picture(picture), area))
        return std::nullopt;
    Frisket group;
    group.group = true;
    group.name = numbered_name(group_name);
    OpenContours open;
    const auto add = [&](const ContourPoint& a, const ContourPoint& b) { add_contour_segment(open, a, b, group); };
    if (!trace_mask_outline(picture.image, area, true, add))
        return std::nullopt;
    update_frisket_bounds(group);
    return group;
}

// From its first point, the highest, each contour looks to the left. The next line there tells in what it lies: a line that
// encloses the point, or else one beside it, in the same surroundings. Those were found before, as they begin higher.
FrisketList nest_contours(FrisketList contours)
{
    struct Nested {
        FixedPoint top;
        FrisketList::iterator outline;
        Frisket* part = nullptr;        // that it is, or of which it is a hole
        bool hole = false;
    };
    struct Side {
        FixedPoint upper, lower;
        size_t contour;
    };
    const auto is_higher = [](FixedPoint a, FixedPoint b) { return std::pair(a.y, a.x) < std::pair(b.y, b.x); };
    std::vector<Nested> all;
    for (auto outline = contours.begin(); outline != contours.end(); ++outline)
        all.push_back({*std::ranges::min_element(outline->polygon, is_higher), outline});
    std::ranges::sort(all, is_higher, &Nested::top);

    std::unordered_map<int, std::vector<Side>> rows;        // of pixels, with all sides that reach into them
    for (size_t number = 0; number < all.size(); ++number) {
        const std::vector<FixedPoint>& polygon = all[number].outline->polygon;
        for (size_t i = 1; i < polygon.size(); ++i) {
            const auto [upper, lower] = std::minmax(polygon[i - 1], polygon[i], is_higher);
            for (int row = upper.y >> 16; row <= lower.y >> 16; ++row)
                rows[row].push_back({upper, lower, number});
        }
    }

    FrisketList outlines;
    std::vector<std::pair<double, size_t>> passed;          // places to the left, and whose they are
    for (size_t number = 0; number < all.size(); ++number) {
        Nested& contour = all[number];
        const FixedPoint top = contour.top;
        passed.clear();
        for (const auto& [upper, lower, owner] : rows[top.y >> 16]) {
            if (owner >= number || upper.y > top.y || lower.y <= top.y)
                continue;
            const double x = upper.x + (double(lower.x) - upper.x) * (double(top.y) - upper.y) / (double(lower.y) - upper.y);
            if (x < top.x)
                passed.push_back({x, owner});
        }
        if (!passed.empty()) {
            const size_t next = std::ranges::max_element(passed)->second;
            const bool inside = std::ranges::count(passed, next, &std::pair<double, size_t>::second) % 2 == 1;
            contour.hole = inside != all[next].hole;
            contour.part = all[next].part;
        }
        FrisketList& home = contour.hole ? contour.part->children : outlines;
        home.splice(home.end(), contours, contour.outline);
        if (!contour.hole)
            contour.part = &*contour.outline;
    }
    return outlines;
}

}  // namespace canvora
