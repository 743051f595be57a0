/*
 * Builds chains of points and measures how deep pixels lie in them. curve_through makes a chain
 * from knots, and with_teeth cuts one into equal pieces and pushes the points sideways. depths_in
 * fills a box with a value for far outside, then lets measure_line or measure_outline raise it
 * piece by piece through visit_near. blur_plane works on any finished plane.
 */
#include "shapes.h"

#include <algorithm>

std::vector<Vec> curve_through(const std::vector<Knot>& knots, bool closed)
{
    constexpr int steps = 6;            // from knot to knot
    const int count = int(knots.size());
    // A closed curve wraps around, so with four knots -1 means 3 and 4 means 0. An open one
    // repeats its end knots. There must be at least one knot.
    const auto knot = [&](int i) { return knots[size_t(closed ? (i + count) % count : std::clamp(i, 0, count - 1))]; };
    std::vector<Vec> points = {knots.front().place};
    for (int i = 0; i < count - !closed; ++i) {
        const Vec from = knot(i).place, to = knot(i + 1).place, chord = to - from;
        const auto tangent = [&](int at) {
            const Vec way = knot(at + 1).place - knot(at - 1).place;
            // A smooth knot heads from its previous neighbor towards its next, scaled to the
            // length of this chord. A corner follows the chord, which lets the two sides meet at
            // an angle. The test for length 0 guards the division when both neighbors share a
            // place.
            return knot(at).corner || length(way) == 0 ? chord : length(chord) / length(way) * way;
        };
        const Vec leaving = 1.08f * tangent(i), arriving = 1.08f * tangent(i + 1);
        // Between two corners the way is straight, so the loop starts at its last step and adds
        // just the end point.
        for (int step = knot(i).corner && knot(i + 1).corner ? steps : 1; step <= steps; ++step) {
            const float t = float(step) / steps, u = 1 - t;
            points.push_back(from + t * t * (3 - 2 * t) * chord + t * u * u * leaving - t * t * u * arriving);
        }
    }
    return points;
}

// Needs two points and one piece at least, and returns one point more than there are pieces. For
// lengths 3 and 1 in two pieces, `ways` is 0, 3, 4 and the middle point lies at 2, two thirds
// along the first piece.
std::vector<Vec> in_equal_pieces(const std::vector<Vec>& points, int pieces)
{
    std::vector<float> ways = {0};
    for (size_t i = 1; i < points.size(); ++i)
        ways.push_back(ways.back() + length(points[i] - points[i - 1]));
    std::vector<Vec> even;
    size_t next = 1;
    for (int i = 0; i <= pieces; ++i) {
        const float way = ways.back() * float(i) / float(pieces);
        while (next + 1 < points.size() && ways[next] < way)
            ++next;
        const float part = (way - ways[next - 1]) / std::max(ways[next] - ways[next - 1], 1e-6f);
        even.push_back(points[next - 1] + part * (points[next] - points[next - 1]));
    }
    return even;
}

// A tooth takes four pieces: its points stand out by 0, 0.4, 0.75 and 1 times the height, then the
// next tooth starts at 0. Directions come from `even`, so points already moved don't disturb their
// neighbors. Both ends stay in place.
std::vector<Vec> with_teeth(const std::vector<Vec>& points, int count, float height)
{
    constexpr float profile[] = {0, 0.4f, 0.75f, 1};
    const std::vector<Vec> even = in_equal_pieces(points, 4 * count);
    std::vector<Vec> toothed = even;
    for (size_t i = 1; i + 1 < even.size(); ++i) {
        const Vec way = even[i + 1] - even[i - 1];
        toothed[i] = even[i] + height * profile[i % 4] / std::max(length(way), 1e-6f) * Vec{way.y, -way.x};
    }
    return toothed;
}

// Calls `visit(x, y, distance, part)` for the pixels near a piece. `part` tells where on it the nearest point lies.
template <class Visit> static void visit_near(const Plane& plane, Vec from, Vec to, float reach, Visit visit)
{
    const int left = std::max(int(std::floor(std::min(from.x, to.x) - reach)), plane.left);
    const int top = std::max(int(std::floor(std::min(from.y, to.y) - reach)), plane.top);
    const int right = std::min(int(std::ceil(std::max(from.x, to.x) + reach)), plane.left + plane.width);
    const int bottom = std::min(int(std::ceil(std::max(from.y, to.y) + reach)), plane.top + plane.height);
    // Scaled so that the dot product with an offset is 0 at `from` and 1 at `to`. A piece without
    // length gives part 0, and the distance is then that to its point.
    const Vec way = to - from, towards = 1 / std::max(dot(way, way), 1e-9f) * way;
    for (int y = top; y < bottom; ++y) {
        for (int x = left; x < right; ++x) {
            const Vec offset = Vec{float(x) + 0.5f, float(y) + 0.5f} - from;
            const float part = std::min(std::max(dot(offset, towards), 0.f), 1.f);
            visit(x, y, length(offset - part * way), part);
        }
    }
}

static void measure_line(const Shape& line, float outward, Plane& plane)
{
    for (size_t i = 1; i < line.points.size(); ++i) {
        const float first = line.radii[i - 1], last = line.radii[i];
        const float reach = std::max(first, last) + outward;
        visit_near(plane, line.points[i - 1], line.points[i], reach, [&](int x, int y, float distance, float part) {
            // A line that is thinner than a pixel gets fainter instead.
            const float radius = first + part * (last - first);
            // A radius of 0.25 gives depth 0 on the line itself, which paints as half coverage,
            // and -0.5 at a distance of 1, which paints as none. At a radius of 0.5 both formulas
            // agree.
            const float depth = radius < 0.5f && distance < 1 ? (1 - distance) * 2 * radius - 0.5f
                                                              : std::max(radius, 0.5f) - distance;
            plane.at(x, y) = std::max(plane.at(x, y), depth);
        });
    }
}

// Enters distances as if all pixels were outside, then turns the sign of those inside. The chain
// must end at its first point for the crossings to pair up.
static void measure_outline(const std::vector<Vec>& points, float reach, Plane& plane)
{
    for (size_t i = 1; i < points.size(); ++i)
        visit_near(plane, points[i - 1], points[i], reach,
                   [&](int x, int y, float distance, float) { plane.at(x, y) = std::max(plane.at(x, y), -distance); });
    std::vector<float> crossings;
    for (int y = plane.top; y < plane.top + plane.height; ++y) {
        const float middle = float(y) + 0.5f;
        crossings.clear();
        for (size_t i = 1; i < points.size(); ++i) {
            const Vec from = points[i - 1], to = points[i];
            // Counting one end as below and not the other makes a point exactly on the middle
            // count once, and skips level pieces, which would divide by zero.
            if ((from.y < middle) != (to.y < middle))
                crossings.push_back(from.x + (to.x - from.x) * (middle - from.y) / (to.y - from.y));
        }
        std::ranges::sort(crossings);
        // Crossings at 2.4 and 5.6 turn pixels 2 to 5, whose centers lie between them. Where an
        // outline overlaps itself twice, the place counts as outside.
        for (size_t i = 1; i < crossings.size(); i += 2)
            for (int x = int(std::lround(crossings[i - 1])); x < std::lround(crossings[i]); ++x)
                plane.at(x, y) *= -1;
    }
}

Plane depths_in(const Shape& shape, float inward, float outward)
{
    const float margin = outward + 1 + (shape.radii.empty() ? 0 : std::ranges::max(shape.radii)),
                reach = std::max(inward, outward);
    const auto [leftmost, rightmost] = std::ranges::minmax(shape.points, {}, &Vec::x);
    const auto [highest, lowest] = std::ranges::minmax(shape.points, {}, &Vec::y);
    Plane plane;
    plane.left = int(std::floor(leftmost.x - margin));
    plane.top = int(std::floor(highest.y - margin));
    plane.width = int(std::ceil(rightmost.x + margin)) - plane.left;
    plane.height = int(std::ceil(lowest.y + margin)) - plane.top;
    // The measuring keeps the greater value, so pixels it doesn't reach stay at -reach; deep
    // inside an outline they turn to +reach.
    plane.values.assign(size_t(plane.width * plane.height), -reach);
    if (shape.radii.empty())
        measure_outline(shape.points, reach, plane);
    else
        measure_line(shape, outward, plane);
    return plane;
}

// Running means along one direction. The values at the ends go on beyond them.
static void average_lines(Plane& plane, int radius, int step, int count, int next, int lines)
{
    // sums[i] holds the total of the first i values of the lengthened line. With radius 1, the
    // values 0, 3, 6 are read as 0, 0, 3, 6, 6 and become 1, 3, 5. The sums are complete before
    // the line is overwritten.
    std::vector<float> sums(size_t(count + 2 * radius + 1));
    for (int line = 0; line < lines; ++line) {
        float* const start = &plane.values[size_t(line * next)];
        for (int i = 0; i < count + 2 * radius; ++i)
            sums[size_t(i + 1)] = sums[size_t(i)] + start[std::clamp(i - radius, 0, count - 1) * step];
        for (int i = 0; i < count; ++i)
            start[i * step] = (sums[size_t(i + 2 * radius + 1)] - sums[size_t(i)]) / float(2 * radius + 1);
    }
}

// Averages rows, then columns, twice over, which comes closer to a soft bell than one pass. A
// radius of 0 changes nothing.
void blur_plane(Plane& plane, int radius)
{
    for (int pass = 0; pass < 2 && radius > 0; ++pass) {
        average_lines(plane, radius, 1, plane.width, plane.width, plane.height);
        average_lines(plane, radius, plane.width, plane.height, 1, plane.width);
    }
}
