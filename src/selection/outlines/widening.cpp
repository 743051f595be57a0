#include "selection/outlines/widening.h"

#include "foundation/basics/fixed_math.h"
#include "selection/outlines/frisket_geometry.h"
#include "shapes/fitting/curve_fitting.h"

#include <cmath>
#include <optional>

namespace canvora {

namespace {

// The corners of a polygon, without the closing point.
using Ring = std::vector<FixedPoint>;

// Differences of coordinates have 33 bits.
struct Vector {
    int64_t x = 0, y = 0;
};
Vector between(FixedPoint from, FixedPoint to) { return {int64_t(to.x) - from.x, int64_t(to.y) - from.y}; }
__int128 cross(Vector a, Vector b) { return __int128(a.x) * b.y - __int128(a.y) * b.x; }
__int128 dot(Vector a, Vector b) { return __int128(a.x) * b.x + __int128(a.y) * b.y; }

struct Line {
    FixedPoint from, to;

    Vector way() const { return between(from, to); }
    double length() const { return std::hypot(double(way().x), double(way().y)); }
    FixedPoint at(double part) const
    {
        const auto along = [&](int64_t whole) { return std::llround(std::clamp(double(whole) * part, -1e12, 1e12)); };
        return {fixed_add(from.x, along(way().x)), fixed_add(from.y, along(way().y))};
    }
};

Line edge_of(const Ring& ring, size_t index) { return {ring[index], ring[(index + 1) % ring.size()]}; }

// How far along each of two lines they meet: 0 at its start, 1 at its end.
struct Meeting {
    double first = 0, second = 0;
};
std::optional<Meeting> intersect(const Line& first, const Line& second)
{
    const __int128 divisor = cross(first.way(), second.way());
    if (divisor == 0)
        return std::nullopt;
    const Vector apart = between(first.from, second.from);
    return Meeting{double(cross(apart, second.way())) / double(divisor), double(cross(apart, first.way())) / double(divisor)};
}

Ring without_close_points(const std::vector<FixedPoint>& polygon)
{
    constexpr int64_t nearby = fixed_one / 256;
    Ring ring;
    for (size_t i = 0; i + 1 < polygon.size(); ++i) {
        const Vector step = between(polygon[i], polygon[i + 1]);
        if (std::abs(step.x) > nearby || std::abs(step.y) > nearby)
            ring.push_back(polygon[i]);
    }
    return ring;
}

FixedPoint direction_of(const Line& line)
{
    const Fixed x = fixed_add(0, line.way().x), y = fixed_add(0, line.way().y), length = fixed_hypot(x, y);
    return length == 0 ? FixedPoint{} : FixedPoint{mtb_fixed_div(x, length), mtb_fixed_div(y, length)};
}

// Where the two edges at a corner meet after each was moved.
FixedPoint offset_corner(const Line& before, const Line& after, Fixed amount)
{
    const FixedPoint u = direction_of(before), v = direction_of(after);
    const Fixed sine = mtb_fixed_mul(u.x, v.y) - mtb_fixed_mul(u.y, v.x);
    const Fixed cosine = mtb_fixed_mul(u.x, v.x) + mtb_fixed_mul(u.y, v.y);
    FixedPoint way = {v.y, -v.x};
    if (sine != 0) {
        const Fixed slide = mtb_fixed_div(cosine - fixed_one, sine);
        way = {fixed_add(u.y, -int64_t(mtb_fixed_mul(slide, u.x))), fixed_add(-u.x, -int64_t(mtb_fixed_mul(slide, u.y)))};
    }
    return {fixed_add(after.from.x, mtb_fixed_mul(amount, way.x)), fixed_add(after.from.y, mtb_fixed_mul(amount, way.y))};
}

// Makes each edge meet the next one where edges between them were cut out. An edge that would
// have to run backwards for that goes too. Parallel ones keep their gap.
void close_gaps(std::list<Line>& edges)
{
    for (auto edge = edges.begin(); edge != edges.end() && edges.size() >= 3;) {
        const auto before = std::prev(edge == edges.begin() ? edges.end() : edge);
        const auto meeting = before->to == edge->from ? std::nullopt : intersect(*before, *edge);
        if (!meeting) {
            ++edge;
        } else if (meeting->first < 0) {
            edges.erase(before);
        } else if (meeting->second > 1) {
            edge = edges.erase(edge);
            if (edge == edges.end())
                edge = edges.begin();           // the gap now lies before the first one
        } else {
            before->to = edge->from = before->at(meeting->first);
            ++edge;
        }
    }
}

// Edges shorter than the move come out reversed, and are cut out. Empty when too few are left.
Ring offset_ring(const Ring& ring, Fixed amount)
{
    Ring moved;
    for (size_t i = 0; i < ring.size(); ++i)
        moved.push_back(offset_corner(edge_of(ring, (i + ring.size() - 1) % ring.size()), edge_of(ring, i), amount));
    std::list<Line> edges;
    for (size_t i = 0; i < ring.size(); ++i) {
        if (dot(edge_of(ring, i).way(), edge_of(moved, i).way()) > 0)
            edges.push_back(edge_of(moved, i));
    }
    close_gaps(edges);
    Ring result;
    if (edges.size() < 3)
        return result;
    FixedPoint reached = edges.back().to;
    for (const Line& edge : edges) {
        if (edge.from != reached)
            result.push_back(reached);
        result.push_back(edge.from);
        reached = edge.to;
    }
    return result;
}

double length_of_edges(const Ring& ring, size_t first, size_t end)
{
    double length = 0;
    for (size_t i = first; i < end; ++i)
        length += edge_of(ring, i).length();
    return length;
}

bool boxes_overlap(const Line& a, const Line& b)
{
    return std::max(a.from.x, a.to.x) >= std::min(b.from.x, b.to.x) && std::max(b.from.x, b.to.x) >= std::min(a.from.x, a.to.x) &&
           std::max(a.from.y, a.to.y) >= std::min(b.from.y, b.to.y) && std::max(b.from.y, b.to.y) >= std::min(a.from.y, a.to.y);
}

// Where the ring crosses itself, the longer of the two loops stays. Each cut removes a point.
void remove_self_intersections(Ring& ring)
{
    for (size_t i = 0; i < ring.size(); ++i) {
        for (size_t j = i + 2; j < ring.size() - (i == 0); ++j) {
            const Line first = edge_of(ring, i), second = edge_of(ring, j);
            const auto meeting = boxes_overlap(first, second) ? intersect(first, second) : std::nullopt;
            if (!meeting || meeting->first <= 0 || meeting->first > 1 || meeting->second <= 0 || meeting->second > 1)
                continue;
            const double loop = (1 - meeting->first) * first.length() + length_of_edges(ring, i + 1, j) +
                                meeting->second * second.length();
            if (length_of_edges(ring, 0, ring.size()) - loop > loop) {
                ring.erase(ring.begin() + i + 2, ring.begin() + j + 1);
                ring[i + 1] = first.at(meeting->first);
            } else {
                ring = Ring(ring.begin() + i, ring.begin() + j + 1);
                ring[0] = first.at(meeting->first);
                i = 0;
            }
            j = i + 1;
        }
    }
}

void widen_list(FrisketList& friskets, bool inherited, Fixed amount, bool border)
{
    for (auto next = friskets.begin(); next != friskets.end();) {
        Frisket& source = *next++;
        const bool selected = inherited || source.flags & frisket_selected;
        if (source.group && (selected || source.open))
            widen_list(source.children, selected, amount, border);
        if (source.group || !selected)
            continue;
        Frisket copy = source;
        alternate_frisket_orientation(copy, 0);
        if (!widen_frisket(copy, amount))
            continue;
        fit_frisket_path(copy);
        flatten_frisket(copy);
        copy.flags |= frisket_selected;
        if (!border) {
            source = std::move(copy);
        } else if (amount <= 0) {
            copy.flags |= frisket_inverted;
            friskets.insert(next, std::move(copy));
        } else {
            source.flags |= frisket_inverted;
            friskets.push_front(std::move(copy));
        }
    }
}

}  // namespace

bool widen_frisket(Frisket& frisket, Fixed amount)
{
    if (frisket.polygon.empty() && !frisket.path.empty()) {
        flatten_frisket(frisket);
        frisket.flags |= frisket_active;
    }
    if (frisket.polygon.empty())
        return true;
    Ring ring = offset_ring(without_close_points(frisket.polygon), amount);
    remove_self_intersections(ring);
    if (ring.empty())
        return false;
    ring.push_back(ring.front());
    frisket.polygon = std::move(ring);
    frisket.path.clear();
    frisket.flags &= ~(frisket_polygon_stale | frisket_excluded);
    frisket.children.remove_if([&](Frisket& hole) { return !widen_frisket(hole, amount); });
    update_frisket_bounds(frisket);
    return true;
}

void widen_selected_friskets(FrisketList& friskets, Fixed amount, bool border)
{
    widen_list(friskets, false, amount, border);
    update_frisket_list_bounds(friskets);
}

}  // namespace canvora
