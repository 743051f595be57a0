/*
 * Keeps the pen and colors of the current port and draws lines, rectangles, round shapes and
 * regions with them. A shape is converted from local units to areas of map pixels that do not
 * overlap, and fill_areas paints these with the ink that pen_ink makes of the port's state. While
 * an outline is being recorded, lines and frames go there instead, even on a port without a map;
 * painted, erased and inverted shapes are still drawn at once. Solid round shapes that replace
 * what is below take another way, through fill_smooth_ring.
 */
#include "platform/drawing/outline.h"
#include "platform/drawing/paint.h"

#include <cmath>
#include <cstring>

namespace canvora {

const uint8_t solid_pattern[8] = {255, 255, 255, 255, 255, 255, 255, 255};
const uint8_t gray_pattern[8] = {0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55, 0xAA, 0x55};

void mtb_pen_normal()
{
    mtb_pen_size(1, 1);
    mtb_pen_mode(pen_copy);
    mtb_pen_pattern(solid_pattern);
}

void mtb_pen_size(int width, int height)
{
    Port& port = *mtb_get_port();
    port.pen_width = std::clamp(width, 0, 32767);
    port.pen_height = std::clamp(height, 0, 32767);
}

void mtb_pen_mode(int mode)
{
    // Stored as it comes; pen_ink looks at the lowest three bits only, so 8 works as 0 and 10 as
    // 2.
    mtb_get_port()->pen_mode = mode;
}

void mtb_pen_pattern(const uint8_t pattern[8])
{
    // The port has its own copy, so the caller's array may go.
    std::memcpy(mtb_get_port()->pattern, pattern, 8);
}

const uint8_t* marching_pattern(int phase, bool mirrored)
{
    // Diagonal stripes of four dots, which the next phase moves to the right.
    static constexpr uint8_t falling[16] = {0xF0, 0x78, 0x3C, 0x1E, 0x0F, 0x87, 0xC3, 0xE1,
                                            0xF0, 0x78, 0x3C, 0x1E, 0x0F, 0x87, 0xC3, 0xE1};
    static constexpr uint8_t rising[16] = {0xF0, 0xE1, 0xC3, 0x87, 0x0F, 0x1E, 0x3C, 0x78,
                                           0xF0, 0xE1, 0xC3, 0x87, 0x0F, 0x1E, 0x3C, 0x78};
    // The eight rows stand twice in each table, so that eight can be read from any of the starts 0
    // to 7. The mask also brings phases outside that range back into it.
    return mirrored ? rising + (-phase & 7) : falling + (phase & 7);
}

void mtb_fore_color(int color)
{
    static constexpr struct { int color; uint32_t rgb; } colors[] = {
        {33, 0x000000}, {30, 0xFFFFFF}, {69, 0xFFFF00}, {137, 0xFF00FF},
        {205, 0xFF0000}, {273, 0x00FFFF}, {341, 0x00FF00}, {409, 0x0000FF},
    };
    // A number that is not in the table leaves the color as it is.
    for (const auto& c : colors) {
        if (c.color == color)
            set_fore_color(c.rgb);
    }
}

void mtb_set_fore_rgb(uint16_t red, uint16_t green, uint16_t blue)
{
    // Keeps the upper byte of each channel: 0x80FF becomes 0x80.
    set_fore_color(uint32_t(red >> 8) << 16 | (green >> 8) << 8 | blue >> 8);
}

void set_fore_color(uint32_t rgb)
{
    mtb_get_port()->fore = rgb & 0xFFFFFF;
}

void set_back_color(uint32_t rgb)
{
    mtb_get_port()->back = rgb & 0xFFFFFF;
}

void mtb_move_to(int h, int v)
{
    mtb_get_port()->pen = {to_coordinate(v), to_coordinate(h)};
}

// Shapes as runs of map pixels, row by row. Equal rows below each other become one area,
// so that nothing overlaps and straight shapes stay few areas.
static void add_run(std::vector<Area>& areas, int row, int left, int right)
{
    if (left >= right)
        return;
    // Looks at the last two areas, because a row of a frame adds a left and a right run: when the
    // left one comes, the area it continues lies behind that of the right side.
    for (size_t i = areas.size(); i > 0 && i + 2 > areas.size(); --i) {
        Area& area = areas[i - 1];
        if (area.bottom == row && area.left == left && area.right == right) {
            area.bottom = row + 1;
            return;
        }
    }
    areas.push_back({left, row, right, row + 1});
}

struct MapPoint { int64_t x, y; };

// The pixels that a pen touches on its way between two points, in the rows of the map.
static void add_line(std::vector<Area>& areas, MapPoint a, MapPoint b, int pen_width, int pen_height, int map_rows)
{
    if (a.y > b.y)      // so that the way back covers the same pixels
        std::swap(a, b);
    const int64_t dx = std::abs(b.x - a.x), dy = b.y - a.y, step = b.x < a.x ? -1 : 1;
    // Distances from a.x that the line reaches in its row j.
    const auto reach = [&](int64_t j, int64_t& near, int64_t& far) {
        // A steep line has one place in each row, rounded to the nearest. A flat one has a run in
        // each, and each run starts right after the one before: for dx 5 and dy 2 the rows hold 0
        // to 1, 2 to 3 and 4 to 5. A level line has only row 0, where both ends are set without
        // dividing by dy.
        if (dx <= dy) {
            near = far = dy ? (2 * j * dx + dy) / (2 * dy) : 0;
        } else {
            near = j == 0 ? 0 : ((2 * j - 1) * dx + 2 * dy - 1) / (2 * dy);
            far = j == dy ? dx : ((2 * j + 1) * dx + 2 * dy - 1) / (2 * dy) - 1;
        }
    };
    const int64_t end = std::min<int64_t>(map_rows, b.y + pen_height);
    for (int64_t row = std::max<int64_t>(0, a.y); row < end; ++row) {
        int64_t near, far, unused;
        // A map row is touched by the pen from all line rows up to pen_height - 1 above it. As the
        // line runs one way, their union is a single run, from the near end of the first to the
        // far end of the last. In the example above, a pen of 1 x 2 covers 0 to 3 in row 1. One
        // run for each row also keeps pen_xor from hitting a pixel twice.
        reach(std::max<int64_t>(0, row - pen_height + 1 - a.y), near, unused);
        reach(std::min(dy, row - a.y), unused, far);
        const int64_t left = step > 0 ? a.x + near : a.x - far;
        add_run(areas, int(row), int(left), int(left + far - near + pen_width));
    }
}

void mtb_line_to(int h, int v)
{
    Port& port = *mtb_get_port();
    const Point from = port.pen;
    // The pen moves first, so that it arrives even when the line is recorded or there is no map.
    mtb_move_to(h, v);
    if (Outline* outline = recorded_outline())
        return add_line(*outline, from, port.pen);
    const PixMap* map = port.map;
    if (!map)
        return;
    const auto on_map = [&](Point p) {
        return MapPoint{(p.h - map->bounds.left) * map->scale, (p.v - map->bounds.top) * map->scale};
    };
    // Kept between calls to reuse its memory, and so cleared each time.
    static std::vector<Area> areas;
    areas.clear();
    add_line(areas, on_map(from), on_map(port.pen), port.pen_width * map->scale, port.pen_height * map->scale,
             rect_height(map->bounds) * map->scale);
    fill_areas(port, areas, pen_ink(port));
}

// The way of all plain rectangles. The ink comes from the caller, so erasing, inverting and
// fill_rect ignore the mode and pattern of the pen.
static void fill_local(const Rect& r, const Ink& ink)
{
    Port& port = *mtb_get_port();
    if (!port.map || mtb_empty_rect(r))
        return;
    const Area area = map_area(*port.map, r);
    fill_areas(port, {&area, 1}, ink);
}

void mtb_frame_rect(const Rect& r)
{
    Port& port = *mtb_get_port();
    if (mtb_empty_rect(r))
        return;
    if (Outline* outline = recorded_outline())
        return add_rect(*outline, r);
    if (!port.map)
        return;
    // When opposite sides would meet, the frame is the whole rectangle: a pen 3 wide fills a width
    // of 6. Past this point the four sides below cannot overlap.
    if (2 * port.pen_width >= rect_width(r) || 2 * port.pen_height >= rect_height(r))
        return mtb_paint_rect(r);
    const Area a = map_area(*port.map, r);
    const int width = port.pen_width * port.map->scale, height = port.pen_height * port.map->scale;
    // Top and bottom take the corners, and the other two fit between them; a corner drawn twice
    // would vanish with pen_xor.
    const Area sides[] = {
        {a.left, a.top, a.right, a.top + height},
        {a.left, a.top + height, a.left + width, a.bottom - height},
        {a.right - width, a.top + height, a.right, a.bottom - height},
        {a.left, a.bottom - height, a.right, a.bottom},
    };
    fill_areas(port, sides, pen_ink(port));
}

void mtb_paint_rect(const Rect& r)
{
    fill_local(r, pen_ink(*mtb_get_port()));
}

void mtb_erase_rect(const Rect& r)
{
    fill_local(r, solid_ink(mtb_get_port()->back));
}

void mtb_invert_rect(const Rect& r)
{
    fill_local(r, {{0xFFFFFFFF, 0xFFFFFF}, {}, nullptr});
}

void fill_rect(const Rect& r, uint32_t rgb)
{
    fill_local(r, solid_ink(rgb));
}

void mtb_paint_region(const Region& region)
{
    Port& port = *mtb_get_port();
    if (!port.map)
        return;
    std::vector<Area> areas;
    areas.reserve(region.rects.size());
    for (const Rect& r : region.rects)
        areas.push_back(map_area(*port.map, r));
    fill_areas(port, areas, pen_ink(port));
}

// The run of one row of a rectangle whose corners are quarters of an oval.
struct Run { int left, right; };
static Run rounded_run(const Area& a, double oval_width, double oval_height, int row)
{
    // Rows outside give an empty run, which draw_round takes as a row without a hole.
    if (row < a.top || row >= a.bottom || a.left >= a.right)
        return {0, 0};
    const double across = std::clamp<double>(oval_width, 0, a.right - a.left) / 2;
    const double down = std::clamp<double>(oval_height, 0, a.bottom - a.top) / 2;
    const double center = row + 0.5;
    // How far the center of the row lies beyond the straight part of the sides, at the top or the
    // bottom; not above 0 means full width.
    const double above = std::max(a.top + down - center, center - (a.bottom - down));
    if (above <= 0 || down <= 0)
        return {a.left, a.right};
    const double part = above / down;
    // Leaves out pixels whose center is outside the curve. For a circle 8 wide, row 0 has above
    // 3.5 and part 0.875; the curve is 2.06 in from the side, so the inset is 2 and the run goes
    // from 2 to 6.
    const int inset = int(std::ceil(across * (1 - std::sqrt(std::max(0.0, 1 - part * part))) - 0.5));
    return {a.left + inset, a.right - inset};
}

// Round shapes are smooth where they cover what is below. Inverted ones and patterns are
// made of whole pixels, so that drawing them again takes them away.
static void draw_round(const Rect& r, int oval_width, int oval_height, bool frame)
{
    Port& port = *mtb_get_port();
    if (mtb_empty_rect(r))
        return;
    if (Outline* outline = recorded_outline(); outline && frame) {
        const Area a = {r.left, r.top, r.right, r.bottom};
        // Recorded in units, one flat rectangle for each row, so that region_inside finds the same
        // pixels as rounded_run does at scale 1.
        for (int row = r.top; row < r.bottom; ++row) {
            const Run run = rounded_run(a, oval_width, oval_height, row);
            add_rect(*outline, make_rect(row, run.left, row + 1, run.right));
        }
        return;
    }
    if (!port.map)
        return;
    const int scale = port.map->scale;
    const Area outer = map_area(*port.map, r);
    const int pen_width = port.pen_width * scale, pen_height = port.pen_height * scale;
    const Area inner = {outer.left + pen_width, outer.top + pen_height, outer.right - pen_width,
                        outer.bottom - pen_height};
    const Ink ink = pen_ink(port);
    // With nothing kept of the old pixel, `flip` is the color itself. An empty inner area fills
    // the shape.
    if (!ink.pattern && ink.dots.keep == 0)
        return fill_smooth_ring(port, outer, frame ? inner : Area(), oval_width * scale, oval_height * scale,
                                ink.dots.flip);
    static std::vector<Area> areas;
    areas.clear();
    // Only rows that are on the map are worked out, however tall the shape is.
    for (int row = std::max(0, outer.top); row < std::min(outer.bottom, rect_height(port.map->bounds) * scale); ++row) {
        const Run out = rounded_run(outer, oval_width * scale, oval_height * scale, row);
        // An inner run that is empty at the right end makes the first add_run below take the whole
        // row and the second nothing.
        Run in = {out.right, out.right};
        // The inner oval is smaller by the pen on both sides, which keeps its corners in line with
        // the outer ones; sizes below 0 become square corners in rounded_run.
        if (frame) {
            in = rounded_run(inner, oval_width * scale - 2 * pen_width, oval_height * scale - 2 * pen_height, row);
            if (in.left >= in.right)
                in = {out.right, out.right};
        }
        add_run(areas, row, out.left, in.left);
        add_run(areas, row, in.right, out.right);
    }
    fill_areas(port, areas, ink);
}

void mtb_frame_oval(const Rect& r)
{
    // Corners as large as the rectangle leave no straight sides, which makes it an oval.
    draw_round(r, rect_width(r), rect_height(r), true);
}

void mtb_paint_oval(const Rect& r)
{
    draw_round(r, rect_width(r), rect_height(r), false);
}

void mtb_frame_round_rect(const Rect& r, int oval_width, int oval_height)
{
    draw_round(r, oval_width, oval_height, true);
}

void paint_round_rect(const Rect& r, int oval_width, int oval_height)
{
    draw_round(r, oval_width, oval_height, false);
}

}  // namespace canvora
