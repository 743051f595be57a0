/*
 * Plays the shape codes of a stored picture. play_shape splits a code into kind, verb and a reuse
 * bit, reads new measures into the Player, sets the pen and passes on to a drawing helper.
 * Rectangles stay in picture coordinates until they are drawn, while polygons and regions are
 * mapped as they are read. Pen and clip are set in p.port, but the drawing calls name no port, so
 * p.port has to be the current one.
 */
#include "platform/drawing/picture_player.h"
#include "platform/drawing/stored_pixels.h"

#include <cmath>
#include <cstring>
#include <iterator>
#include <numbers>

namespace canvora {

// Rounds length * to / from to the nearest whole number, halves upwards, by a floor division that
// also holds below zero. With from 2 and to 1, a length of 3 gives 8 / 4 = 2 and -3 gives -1.
// `from` is the divisor and must be above 0.
static int64_t scale_length(int64_t length, int64_t from, int64_t to)
{
    const int64_t twice = 2 * length * to + from;
    return twice >= 0 ? twice / (2 * from) : -((2 * from - 1 - twice) / (2 * from));
}

int16_t map_h(const Player& p, int h)
{
    return to_coordinate(p.target.left + scale_length(h - p.frame.left, rect_width(p.frame), rect_width(p.target)));
}

int16_t map_v(const Player& p, int v)
{
    return to_coordinate(p.target.top + scale_length(v - p.frame.top, rect_height(p.frame), rect_height(p.target)));
}

Rect map_rect(const Player& p, const Rect& r)
{
    return {map_v(p, r.top), map_h(p, r.left), map_v(p, r.bottom), map_h(p, r.right)};
}

// A length of 1 scaled from 4 to 1 rounds to 0 and is raised to 1, so thin pens and small corners
// don't vanish.
static int map_length(int length, int from, int to)
{
    return length <= 0 ? 0 : std::max<int>(1, to_coordinate(scale_length(length, from, to)));
}

int map_width(const Player& p, int width)
{
    return map_length(width, rect_width(p.frame), rect_width(p.target));
}

int map_height(const Player& p, int height)
{
    return map_length(height, rect_height(p.frame), rect_height(p.target));
}

Point read_point(ByteReader& in)
{
    const int16_t v = read_i16(in), h = read_i16(in);
    return {v, h};
}

// Regions are stored as the places where each row differs from the one above.
bool read_region(Player& p, Region& out)
{
    constexpr int16_t end = 0x7FFF;
    out = {};
    const size_t size = read_u16(p.in);
    // The size counts its own two bytes. Below 2 the subtraction would wrap around, so nothing is
    // taken then.
    ByteReader in{read_bytes(p.in, size < 2 ? 0 : size - 2)};
    const Rect bounds = read_rect(in);
    if (p.in.failed || in.failed)
        return false;
    if (in.rest.empty()) {
        mtb_rect_region(out, map_rect(p, bounds));
        return true;
    }
    std::vector<int16_t> edges, changed, mapped;
    int last_v = 0;
    // A row is appended once the v that ends it is known: `edges` still holds the runs above v,
    // and the changes read next apply from v down.
    for (int16_t v = read_i16(in); v != end; v = read_i16(in)) {
        mapped.clear();
        // At half size, with both origins at 0, the edges 1, 2, 10, 20 map to 1, 1, 5, 10. The
        // equal pair cancels and 5 to 10 remains.
        for (int16_t h : edges) {       // runs may vanish or meet when they are made smaller
            if (!mapped.empty() && mapped.back() == map_h(p, h))
                mapped.pop_back();
            else
                mapped.push_back(map_h(p, h));
        }
        append_region_row(out, map_v(p, last_v), map_v(p, v), mapped);
        // While no run is open v isn't compared with last_v, so the first row may have a negative
        // v.
        if (in.failed || (!edges.empty() && v <= last_v))
            return false;
        last_v = v;
        changed.clear();
        for (int16_t h = read_i16(in); h != end; h = read_i16(in)) {
            // The symmetric difference below needs sorted input. The test of the reader also ends
            // the loop when the data stops before the end mark.
            if (in.failed || (!changed.empty() && h <= changed.back()))
                return false;
            changed.push_back(h);
        }
        std::vector<int16_t> next;
        // An edge found in both lists ends, others stay or begin: {10, 20} changed by {20, 30}
        // gives {10, 30}.
        std::set_symmetric_difference(edges.begin(), edges.end(), changed.begin(), changed.end(),
                                      std::back_inserter(next));
        edges = std::move(next);
    }
    // The last row has to close the runs that are still open, or the data counts as damaged.
    return edges.empty();
}

static bool read_polygon(Player& p, Outline& out)
{
    out = {};
    const size_t size = read_u16(p.in);
    ByteReader in{read_bytes(p.in, size < 2 ? 0 : size - 2)};
    // The stored bounds are read just to get past them.
    read_rect(in);
    if (p.in.failed || in.failed)
        return false;
    out.starts.push_back(0);
    while (in.rest.size() >= 4) {
        const Point point = read_point(in);
        out.points.push_back({map_v(p, point.v), map_h(p, point.h)});
    }
    return true;
}

void set_pen(Player& p, Verb verb)
{
    const StoredPattern& pattern = verb == verb_erase ? p.back_pattern : verb == verb_fill ? p.fill_pattern : p.pen_pattern;
    // A colored pattern is a plain color, carried by `fore`, and inverting has to flip the whole
    // shape, so both take solid dots.
    const bool plain = pattern.colored || verb == verb_invert;
    std::memcpy(p.port.pattern, plain ? solid_pattern : pattern.bits, 8);
    p.port.fore = pattern.colored ? pattern.rgb : p.fore;
    p.port.pen_mode = verb == verb_invert ? pen_xor : verb == verb_frame || verb == verb_paint ? p.pen_mode : pen_copy;
}

static void draw_oval(const Rect& r, Verb verb)
{
    verb == verb_frame ? mtb_frame_oval(r) : mtb_paint_oval(r);
}

// A part of an oval: the oval, clipped to a wedge. Angles are degrees clockwise from the
// top, measured so that 45 degrees points to the corner.
static void draw_arc(Player& p, const Rect& r, int start, int sweep, Verb verb)
{
    if (std::abs(sweep) >= 360)
        return draw_oval(r, verb);
    Outline wedge;
    wedge.starts.push_back(0);
    wedge.points.push_back({int16_t((r.top + r.bottom) / 2), int16_t((r.left + r.right) / 2)});
    // Pieces span at most 30 degrees, so their chords stay outside the oval: a sweep of 90 makes 4
    // pieces of 22.5.
    const int pieces = 1 + std::abs(sweep) / 30;
    for (int i = 0; i <= pieces; ++i) {     // 1.5 half axes out, so that the sides pass outside the oval
        const double angle = (start + double(sweep) * i / pieces) * std::numbers::pi / 180;
        wedge.points.push_back({to_coordinate(std::lround(wedge.points[0].v - rect_height(r) * 0.75 * std::cos(angle))),
                                to_coordinate(std::lround(wedge.points[0].h + rect_width(r) * 0.75 * std::sin(angle)))});
    }
    const Region saved = p.port.clip;
    mtb_intersect_region(saved, region_inside(wedge, r.top, r.bottom), p.port.clip);
    draw_oval(r, verb);
    p.port.clip = saved;
}

static void draw_polygon(Player& p, Verb verb)
{
    const std::vector<Point>& points = p.last_polygon.points;
    if (verb != verb_frame)
        return mtb_paint_region(region_inside(p.last_polygon, p.port.port_rect.top, p.port.port_rect.bottom));
    // Nothing joins the last point to the first, so the frame is closed just when the data repeats
    // the first point.
    for (size_t i = 0; i < points.size(); ++i)
        i == 0 ? mtb_move_to(points[i].h, points[i].v) : mtb_line_to(points[i].h, points[i].v);
}

static void draw_region(Player& p, Verb verb)
{
    if (verb != verb_frame)
        return mtb_paint_region(p.last_region);
    // What remains covered after moving the region by the pen size in four directions is its
    // inside. For a square from 0 to 10 and a pen of 1 that is 1 to 9, which leaves a border one
    // unit wide.
    Region inside = p.last_region, frame;
    for (const Point by : {Point{0, 1}, Point{0, -1}, Point{1, 0}, Point{-1, 0}}) {
        Region moved = p.last_region;
        mtb_offset_region(moved, by.h * p.port.pen_width, by.v * p.port.pen_height);
        mtb_intersect_region(inside, moved, inside);
    }
    mtb_difference_region(p.last_region, inside, frame);
    mtb_paint_region(frame);
}

enum Kind { kind_rect, kind_round_rect, kind_oval, kind_arc, kind_polygon, kind_region };

bool play_shape(Player& p, uint16_t code)
{
    // For example, 0x59 gives kind 2, an oval, verb 1, paint, and the bit for the last measures.
    const Kind kind = Kind((code - 0x30) >> 4);
    const Verb verb = Verb(code & 7);
    const bool same = code & 8;
    if (!same) {
        if (kind == kind_polygon ? !read_polygon(p, p.last_polygon) : kind == kind_region && !read_region(p, p.last_region))
            return false;
        if (kind < kind_polygon)
            p.last_rect = read_rect(p.in);
    }
    // The angles follow in both forms of the code, even when the rectangle is reused.
    const int start = kind == kind_arc ? read_i16(p.in) : 0, sweep = kind == kind_arc ? read_i16(p.in) : 0;
    // Verbs 5 to 7 draw nothing, but their measures have been read, so playing can go on behind
    // them.
    if (p.in.failed || verb > verb_fill)
        return !p.in.failed;
    set_pen(p, verb);
    const Rect r = map_rect(p, p.last_rect);
    const int across = map_width(p, p.corners.h);
    const int down = map_height(p, p.corners.v);
    switch (kind) {
    case kind_rect: verb == verb_frame ? mtb_frame_rect(r) : mtb_paint_rect(r); break;
    case kind_round_rect: verb == verb_frame ? mtb_frame_round_rect(r, across, down) : paint_round_rect(r, across, down); break;
    case kind_oval: draw_oval(r, verb); break;
    case kind_arc: draw_arc(p, r, start, sweep, verb); break;
    case kind_polygon: draw_polygon(p, verb); break;
    case kind_region: draw_region(p, verb); break;
    }
    return true;
}

}  // namespace canvora
