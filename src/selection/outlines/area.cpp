#include "selection/outlines/area.h"

#include "foundation/basics/fixed_math.h"
#include "selection/outlines/area_lines.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace canvora {

namespace {

// A point as a line sees it. For columns the two axes have changed places.
struct Place {
    double along = 0, across = 0;
};
Place place_of(FixedPoint point, bool upright)
{
    const double x = fixed_to_real(point.x), y = fixed_to_real(point.y);
    return upright ? Place{y, x} : Place{x, y};
}

// An edge may run along a line of the other direction. Its places must stay on it, also left of the picture and above.
AreaCrossing crossing_at(double at, double normal_along, double normal_across)
{
    return {fixed_add(0, std::lround(at * fixed_one)), int16_t(normal_along * normal_one), int16_t(normal_across * normal_one)};
}

// The lines of one direction that run through an area.
struct LineRange {
    int first = 0, end = 0;

    // Those between two places across them.
    LineRange between(double from, double to) const
    {
        return {std::max(first, first_line_after(from)), std::min(end, first_line_after(to))};
    }
};
LineRange lines_of(const Rect& bounds, bool upright)
{
    return upright ? LineRange{bounds.left * lines_per_pixel, bounds.right * lines_per_pixel}
                   : LineRange{bounds.top * lines_per_pixel, bounds.bottom * lines_per_pixel};
}

// Sorts them, and makes one of those that touch.
void join_spans(std::vector<AreaParts::Span>& line)
{
    std::ranges::sort(line, {}, [](const AreaParts::Span& span) { return span.from.at; });
    size_t count = 0;
    for (const AreaParts::Span& span : line) {
        if (count == 0 || span.from.at > line[count - 1].to.at)
            line[count++] = span;
        else if (span.to.at > line[count - 1].to.at)
            line[count - 1].to = span.to;
    }
    line.resize(count);
}

// Neighboring edges cover nearly the same of a line, so most spans only make the last one longer. Those of a rough outline
// are joined each time before they would need more memory.
void add_span(std::vector<AreaParts::Span>& line, const AreaParts::Span& span)
{
    constexpr size_t many = 32;
    if (line.empty() || span.from.at > line.back().to.at || span.to.at < line.back().from.at) {
        if (line.size() >= many && line.size() == line.capacity()) {
            join_spans(line);
            if (line.size() > line.capacity() / 2)
                line.reserve(2 * line.capacity());
        }
        line.push_back(span);
        return;
    }
    if (span.from.at < line.back().from.at)
        line.back().from = span.from;
    if (span.to.at > line.back().to.at)
        line.back().to = span.to;
}

template <class Visit> void for_each_polygon(const Frisket& outline, Visit&& visit)
{
    visit(outline.polygon);
    for (const Frisket& hole : outline.children)
        for_each_polygon(hole, visit);
}

struct DirectedCrossing {
    AreaCrossing crossing;
    int direction = 0;                  // of the edge: 1 or -1
};

void add_outline_lines(AreaParts::Lines& lines, LineRange range, bool upright, const Frisket& outline)
{
    double nearest = INFINITY, farthest = -INFINITY;
    for_each_polygon(outline, [&](const std::vector<FixedPoint>& polygon) {
        for (const FixedPoint point : polygon) {
            nearest = std::min(nearest, place_of(point, upright).across);
            farthest = std::max(farthest, place_of(point, upright).across);
        }
    });
    const LineRange met = range.between(nearest, farthest);
    if (met.first >= met.end)
        return;
    std::vector<std::vector<DirectedCrossing>> crossings(size_t(met.end - met.first));
    for_each_polygon(outline, [&](const std::vector<FixedPoint>& polygon) {
        for (size_t i = 0; i + 1 < polygon.size(); ++i) {
            Place from = place_of(polygon[i], upright), to = place_of(polygon[i + 1], upright);
            const int direction = to.across < from.across ? -1 : 1;
            if (direction < 0)
                std::swap(from, to);
            const LineRange crossed = met.between(from.across, to.across);
            const double slope = (to.along - from.along) / (to.across - from.across), length = std::hypot(1, slope);
            for (int line = crossed.first; line < crossed.end; ++line) {
                const double at = from.along + (place_of_line(line) - from.across) * slope;
                crossings[size_t(line - met.first)].push_back({crossing_at(at, 1 / length, -slope / length), direction});
            }
        }
    });
    for (int line = met.first; line < met.end; ++line) {
        std::vector<DirectedCrossing>& on_line = crossings[size_t(line - met.first)];
        std::ranges::sort(on_line, {}, [](const DirectedCrossing& one) { return one.crossing.at; });
        int winding = 0;
        AreaCrossing from;
        for (const auto& [crossing, direction] : on_line) {
            const bool was_inside = winding != 0;
            winding = outline.flags & frisket_winding ? winding + direction : !winding;
            if (!was_inside)
                from = crossing;
            else if (winding == 0)
                add_span(lines[size_t(line - range.first)], {from, crossing});
        }
    }
}

// What a line has in common with all places within `distance` of an edge: two half circles, and the sides between them.
void add_edge_surroundings(AreaParts::Lines& lines, LineRange range, Place a, Place b, double distance)
{
    const double length = std::hypot(b.along - a.along, b.across - a.across);
    const Place way = length == 0 ? Place{} : Place{(b.along - a.along) / length, (b.across - a.across) / length};
    const LineRange met = range.between(std::min(a.across, b.across) - distance, std::max(a.across, b.across) + distance);
    for (int line = met.first; line < met.end; ++line) {
        struct Reached {
            double at, normal_along, normal_across;
        } from = {INFINITY, 0, 0}, to = {-INFINITY, 0, 0};
        const auto reach = [&](const Reached& reached) {
            if (reached.at < from.at)
                from = reached;
            if (reached.at > to.at)
                to = reached;
        };
        const double place = place_of_line(line);
        for (const Place& end : {a, b}) {
            const double across = place - end.across, half = std::sqrt(distance * distance - across * across);
            if (std::abs(across) > distance)
                continue;
            reach({end.along - half, -half / distance, across / distance});
            reach({end.along + half, half / distance, across / distance});
        }
        for (const double side : {-distance, distance}) {
            const double start = a.across + side * way.along, part = (place - start) / (b.across - a.across);
            if (part >= 0 && part <= 1)
                reach({a.along - side * way.across + part * (b.along - a.along), -way.across, way.along});
        }
        if (from.at <= to.at)
            add_span(lines[size_t(line - range.first)], {crossing_at(from.at, from.normal_along, from.normal_across),
                                                         crossing_at(to.at, to.normal_along, to.normal_across)});
    }
}

std::vector<AreaLine> join_lines(AreaParts::Lines& lines, int first_pixel, int end_pixel)
{
    std::vector<AreaLine> joined(lines.size());
    for (size_t i = 0; i < lines.size(); ++i) {
        std::vector<AreaParts::Span> spans = std::exchange(lines[i], {});
        for (AreaParts::Span& span : spans) {
            for (AreaCrossing* end : {&span.from, &span.to})
                end->at = std::clamp(end->at, first_pixel * fixed_one, end_pixel * fixed_one);
        }
        join_spans(spans);
        joined[i].reserve(2 * spans.size());
        for (const AreaParts::Span& span : spans)
            joined[i].insert(joined[i].end(), {span.from, span.to});
    }
    return joined;
}

// Returns a copy of what it collects, which has no spare room.
AreaLine combine_lines(const AreaLine& first, const AreaLine& second, bool (*covers)(bool, bool))
{
    static AreaLine result;
    result.clear();
    bool in_first = false, in_second = false;
    for (size_t i = 0, k = 0; i < first.size() || k < second.size();) {
        const bool from_first = k == second.size() || (i < first.size() && first[i].at <= second[k].at);
        const AreaCrossing& crossing = from_first ? first[i++] : second[k++];
        (from_first ? in_first : in_second) ^= true;
        if (covers(in_first, in_second) != (result.size() % 2 == 1))
            result.push_back(crossing);
    }
    return result;
}

}  // namespace

AreaParts::AreaParts(const Rect& bounds)
    : bounds(bounds), rows(size_t(rect_height(bounds)) * lines_per_pixel), columns(size_t(rect_width(bounds)) * lines_per_pixel)
{
}

void add_outline(AreaParts& parts, const Frisket& outline)
{
    add_outline_lines(parts.rows, lines_of(parts.bounds, false), false, outline);
    add_outline_lines(parts.columns, lines_of(parts.bounds, true), true, outline);
}

void add_surroundings(AreaParts& parts, const Frisket& outline, double distance)
{
    for (const bool upright : {false, true}) {
        const LineRange range = lines_of(parts.bounds, upright);
        AreaParts::Lines& lines = upright ? parts.columns : parts.rows;
        for_each_polygon(outline, [&](const std::vector<FixedPoint>& polygon) {
            for (size_t i = 0; i + 1 < polygon.size(); ++i)
                add_edge_surroundings(lines, range, place_of(polygon[i], upright), place_of(polygon[i + 1], upright), distance);
        });
    }
}

Area join_parts(AreaParts parts)
{
    const Rect& bounds = parts.bounds;
    return {bounds, join_lines(parts.rows, bounds.left, bounds.right), join_lines(parts.columns, bounds.top, bounds.bottom)};
}

Area combine_areas(Area first, Area second, bool (*covers)(bool, bool))
{
    for (auto lines : {&Area::rows, &Area::columns}) {
        for (size_t i = 0; i < (first.*lines).size(); ++i)
            (first.*lines)[i] = combine_lines((first.*lines)[i], std::exchange((second.*lines)[i], {}), covers);
    }
    return first;
}

}  // namespace canvora
