/*
 * Fills shapes with soft edges: rings, polygons, thick lines, and framed round boxes and ovals.
 * Each drawing function builds a SmoothOutline in map pixels and hands it to fill_outline, which
 * alone writes to the map. There edges_of turns the closed lines into edges, cover_line turns
 * their crossings into gains and losses of coverage, and a running sum of these tells how strongly
 * the color is mixed into each pixel. Coordinates pass through on_map first, except the areas of
 * fill_smooth_ring, which are taken as map pixels already.
 */
#include "platform/drawing/paint.h"

#include <cmath>
#include <numbers>

namespace canvora {

namespace {

// Closed lines in map pixels. Inside is what they wind round, so shapes that go round the
// same way join and one that goes the other way is a hole.
struct SmoothOutline {
    std::vector<SmoothPoint> points;
    // Where in `points` each line begins. It ends where the next one begins, so begin() has to
    // come before the points of a line are added.
    std::vector<size_t> starts;

    void begin() { starts.push_back(points.size()); }
};

struct Edge {
    float top, bottom;      // y of its ends
    float x, slope;         // x at the top, and how it grows with y
    // 1 where the line ran down, -1 where it ran up; top and bottom no longer tell.
    int winding;
};

struct Crossing { int x, winding; };    // x in 1/256 pixel

}  // namespace

static std::vector<Edge> edges_of(const SmoothOutline& outline)
{
    std::vector<Edge> edges;
    for (size_t line = 0; line < outline.starts.size(); ++line) {
        const size_t end = line + 1 < outline.starts.size() ? outline.starts[line + 1] : outline.points.size();
        for (size_t i = outline.starts[line]; i < end; ++i) {
            // The last point is joined to the first, so callers need not repeat the first one.
            SmoothPoint a = outline.points[i], b = outline.points[i + 1 < end ? i + 1 : outline.starts[line]];
            const int winding = a.v < b.v ? 1 : -1;
            if (winding < 0)
                std::swap(a, b);
            // Level edges are dropped: they add no crossing, and their slope would be a division
            // by zero.
            if (a.v < b.v)
                edges.push_back({a.v, b.v, a.h, (b.h - a.h) / (b.v - a.v), winding});
        }
    }
    return edges;
}

// Each row of pixels is looked at along 16 lines; across, coverage is exact.
constexpr int lines_per_row = 16;
constexpr int full_coverage = lines_per_row * 256;

// Adds to `steps` what the coverage gains and loses from pixel to pixel, counted from `left`.
// The line stands for `lines` of its row.
static void cover_line(std::vector<Crossing>& crossings, int left, int right, int lines, std::vector<int>& steps)
{
    std::sort(crossings.begin(), crossings.end(), [](Crossing a, Crossing b) { return a.x < b.x; });
    const auto step_at = [&](int x, int sign) {
        // A crossing outside the part moves to its border instead of being dropped, as a shape
        // that begins further left still covers the first pixels. At the right border x / 256 is
        // the width of the part, so `steps` needs two entries more than there are pixels.
        x = std::clamp(x, left * 256, right * 256) - left * 256;
        // The pixel that is crossed gets its share, the next one the rest. Entering at x = 576,
        // which is 2.25 pixels, adds 192 to step 2 and 64 to step 3: pixel 2 is covered by three
        // quarters, those after it fully.
        steps[x / 256] += sign * lines * (256 - x % 256);
        steps[x / 256 + 1] += sign * lines * (x % 256);
    };
    int winding = 0;
    for (const Crossing& crossing : crossings) {
        const bool was_inside = winding != 0;
        winding += crossing.winding;
        // Only a change between zero and not zero is a border. Two overlapping shapes give
        // windings 1, 2, 1, 0, so the inner crossings add nothing and the overlap is not counted
        // twice.
        if (was_inside != (winding != 0))
            step_at(crossing.x, was_inside ? -1 : 1);
    }
}

static void fill_outline(Port& port, const SmoothOutline& outline, uint32_t rgb)
{
    if (outline.points.empty())
        return;
    SmoothPoint least = outline.points[0], most = least;
    for (const SmoothPoint& p : outline.points) {
        least = {std::min(least.h, p.h), std::min(least.v, p.v)};
        most = {std::max(most.h, p.h), std::max(most.v, p.v)};
    }
    // Rounded outwards, so that pixels touched only in part are included: 2.3 to 5.1 becomes 2 to
    // 6.
    const Area bounds = {int(std::floor(least.h)), int(std::floor(least.v)), int(std::ceil(most.h)),
                         int(std::ceil(most.v))};
    const std::vector<Edge> edges = edges_of(outline);
    std::vector<Edge> near;
    std::vector<Crossing> crossings;
    std::vector<int> steps;
    std::vector<uint8_t> coverage;
    for (const Area& part : visible_parts(port, bounds)) {
        coverage.resize(part.right - part.left);
        for (int row = part.top; row < part.bottom; ++row) {
            near.clear();
            bool upright = true;        // then all lines of the row are alike
            for (const Edge& edge : edges) {
                if (edge.top >= row + 1 || edge.bottom <= row)
                    continue;
                near.push_back(edge);
                // One slanted edge, or one that begins or ends within the row, is enough to need
                // all 16 lines.
                upright &= edge.slope == 0 && edge.top <= row && edge.bottom >= row + 1;
            }
            steps.assign(coverage.size() + 2, 0);
            const int lines = upright ? lines_per_row : 1;
            for (int i = 0; i < lines_per_row; i += lines) {
                const float y = row + (i + 0.5f) / lines_per_row;
                crossings.clear();
                for (const Edge& edge : near) {
                    // The top belongs to an edge and the bottom does not. Where two edges meet, a
                    // line through their common point thus crosses one of them, and the winding
                    // returns to zero at the end.
                    if (edge.top <= y && edge.bottom > y)
                        crossings.push_back({int(std::lround((edge.x + (y - edge.top) * edge.slope) * 256)), edge.winding});
                }
                cover_line(crossings, part.left, part.right, lines, steps);
            }
            int covered = 0;
            for (size_t i = 0; i < coverage.size(); ++i) {
                covered += steps[i];
                // Rounds to the nearest of 0 to 255: half coverage, 2048 of 4096, gives 128.
                coverage[i] = uint8_t((covered * 255 + full_coverage / 2) / full_coverage);
            }
            mix_run(*port.map, part.left, row, coverage, rgb);
        }
        note_map_damage(port, part);
    }
}

// From one angle to another, in right angles clockwise from the right.
static void add_arc(SmoothOutline& outline, SmoothPoint center, float across, float down, float from, float to)
{
    // The number of pieces grows with the root of the radius, which keeps the chords within a
    // tenth of a pixel of a circle. A quarter with radius 16 takes 2 + 8 = 10 pieces.
    const int pieces = 2 + int(std::abs(to - from) * 2 * std::sqrt(std::max(across, down)));
    for (int i = 0; i <= pieces; ++i) {
        const float angle = (from + (to - from) * float(i) / float(pieces)) * float(std::numbers::pi / 2);
        outline.points.push_back({center.h + across * std::cos(angle), center.v + down * std::sin(angle)});
    }
}

struct Box { float left, top, right, bottom; };

// Corners are quarters of an oval with the given half axes. A hole goes round the other way.
static void add_box(SmoothOutline& outline, const Box& box, float across, float down, bool hole = false)
{
    if (box.left >= box.right || box.top >= box.bottom)
        return;
    // Half axes below zero become square corners, and those over half the box shrink until the
    // arcs meet. The straight sides need no points of their own, as the end of one arc is joined
    // to the start of the next.
    across = std::clamp(across, 0.0f, (box.right - box.left) / 2);
    down = std::clamp(down, 0.0f, (box.bottom - box.top) / 2);
    outline.begin();
    const size_t first = outline.points.size();
    add_arc(outline, {box.right - across, box.bottom - down}, across, down, 0, 1);
    add_arc(outline, {box.left + across, box.bottom - down}, across, down, 1, 2);
    add_arc(outline, {box.left + across, box.top + down}, across, down, 2, 3);
    add_arc(outline, {box.right - across, box.top + down}, across, down, 3, 4);
    if (hole)
        std::reverse(outline.points.begin() + ptrdiff_t(first), outline.points.end());
}

void fill_smooth_ring(Port& port, const Area& outer, const Area& inner, int oval_width, int oval_height, uint32_t rgb)
{
    const auto box = [](const Area& a) { return Box{float(a.left), float(a.top), float(a.right), float(a.bottom)}; };
    SmoothOutline outline;
    add_box(outline, box(outer), float(oval_width) / 2, float(oval_height) / 2);
    // Inner corners are rounded less by the width of the ring, which keeps it even: a half axis of
    // 8 with a gap of 3 leaves 5. If `inner` is empty, nothing is cut out.
    add_box(outline, box(inner), float(oval_width) / 2 - float(inner.left - outer.left),
            float(oval_height) / 2 - float(inner.top - outer.top), true);
    fill_outline(port, outline, rgb);
}

static SmoothPoint on_map(const PixMap& map, SmoothPoint p)
{
    return {(p.h - float(map.bounds.left)) * float(map.scale), (p.v - float(map.bounds.top)) * float(map.scale)};
}

void paint_polygon(std::span<const SmoothPoint> points, uint32_t rgb)
{
    Port& port = *mtb_get_port();
    if (!port.map)
        return;
    SmoothOutline outline;
    outline.begin();
    for (const SmoothPoint& p : points)
        outline.points.push_back(on_map(*port.map, p));
    fill_outline(port, outline, rgb);
}

void draw_smooth_line(std::span<const SmoothPoint> points, float width, uint32_t rgb)
{
    Port& port = *mtb_get_port();
    if (!port.map || points.empty())
        return;
    const float half = width * float(port.map->scale) / 2;
    SmoothOutline outline;
    // Each stretch is a closed shape with a half circle at both ends, which also rounds the
    // joints. A single point is joined to itself and becomes a dot. The check for no points has to
    // come first, since size() - 1 would wrap round.
    for (size_t i = 0; i < std::max<size_t>(1, points.size() - 1); ++i) {
        const SmoothPoint a = on_map(*port.map, points[i]);
        const SmoothPoint b = on_map(*port.map, points[std::min(i + 1, points.size() - 1)]);
        const float along = std::atan2(b.v - a.v, b.h - a.h) / float(std::numbers::pi / 2);
        outline.begin();
        add_arc(outline, b, half, half, along - 1, along + 1);
        add_arc(outline, a, half, half, along + 1, along + 3);
    }
    // All stretches are filled at once, so the color is mixed in only once where they overlap at a
    // joint.
    fill_outline(port, outline, rgb);
}

// The frame is one unit wide. The face is painted over it, so no background shines through between them.
static void paint_framed(Box box, float across, float down, uint32_t face, uint32_t frame)
{
    Port& port = *mtb_get_port();
    if (!port.map)
        return;
    const float scale = float(port.map->scale);
    const SmoothPoint first = on_map(*port.map, {box.left, box.top}), last = on_map(*port.map, {box.right, box.bottom});
    box = {first.h, first.v, last.h, last.v};
    SmoothOutline outline;
    add_box(outline, box, across * scale, down * scale);
    fill_outline(port, outline, frame);
    if (face == frame)
        return;
    outline = {};
    // In a box too small for a face, add_box adds nothing and only the frame is seen.
    add_box(outline, {box.left + scale, box.top + scale, box.right - scale, box.bottom - scale}, (across - 1) * scale,
            (down - 1) * scale);
    fill_outline(port, outline, face);
}

void paint_smooth_round_rect(const Rect& r, float radius, uint32_t face, uint32_t frame)
{
    paint_framed({float(r.left), float(r.top), float(r.right), float(r.bottom)}, radius, radius, face, frame);
}

void paint_smooth_oval(float top, float left, float bottom, float right, uint32_t face, uint32_t frame)
{
    // Half axes of half the size leave no straight sides, which turns the box into an oval.
    paint_framed({left, top, right, bottom}, (right - left) / 2, (bottom - top) / 2, face, frame);
}

}  // namespace canvora
