#include "foundation/basics/memory_room.h"
#include "picture/feature_hooks.h"
#include "picture/view/redraw_steps.h"
#include "platform/base/cpu.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <array>
#include <memory>
#include <new>
#include <utility>

// A rotated view. Each window pixel shows the document pixel that its top left corner falls
// on, as window_point_to_picture_point tells it. The positions are exactly linear along rows
// and columns, so every pixel belongs to one tile: none is missed or drawn twice at a seam.

namespace canvora {

namespace {

// The window pixels that are drawn in one go.
struct Band {
    std::unique_ptr<uint32_t[]> pixels;
    size_t capacity = 0;
    Rect area;

    uint32_t* row(int y) const { return pixels.get() + ptrdiff_t(y - area.top) * rect_width(area); }
};

// One coordinate of the document position at window pixel (h, v), 16.16.
struct Slope {
    int64_t origin = 0;
    Fixed across = 0, down = 0;

    int64_t at(int h, int v) const { return origin + int64_t(across) * h + int64_t(down) * v; }
};

struct Stretch {
    int begin = 0, end = 0;
};

// The document position at each window pixel.
struct TurnedGrid {
    Slope x, y;
};

}  // namespace

static Band band;                   // its memory is kept

static bool begin_band(const Rect& area)
{
    const size_t size = size_t(rect_width(area)) * size_t(rect_height(area));
    if (size > band.capacity) {
        band.pixels.reset();
        band.capacity = 0;
        if (!make_room_for(int64_t(size) * 4))
            return false;
        band.pixels.reset(new (std::nothrow) uint32_t[size]);
        if (!band.pixels)
            return false;
        band.capacity = size;
    }
    band.area = area;
    std::fill_n(band.pixels.get(), size, paper_color);
    return true;
}

// Rounds exactly as window_point_to_picture_point does.
static Slope slope_of(Fixed scroll_origin, const FixedPoint& window_origin, Fixed across, Fixed down)
{
    const auto product = [](int64_t a, Fixed b) { return (a * b + 0x8000) >> 16; };
    return {scroll_origin + 15 + product(-int64_t(window_origin.x), across) + product(-int64_t(window_origin.y), down),
            across, down};
}

static int64_t divide_up(int64_t a, int64_t b)      // b above 0
{
    return a / b + (a % b > 0);
}

// Where begin <= start + i * slope < end, within the limits.
static Stretch stretch_inside(int64_t start, Fixed slope, int64_t begin, int64_t end, Stretch limits)
{
    if (slope == 0)
        return start >= begin && start < end ? limits : Stretch{};
    // A falling line is a rising one seen from the other side.
    const int64_t first = slope > 0 ? divide_up(begin - start, slope) : divide_up(start - end + 1, -int64_t(slope));
    const int64_t last = slope > 0 ? divide_up(end - start, slope) : divide_up(start - begin + 1, -int64_t(slope));
    return {int(std::clamp<int64_t>(first, limits.begin, limits.end)), int(std::clamp<int64_t>(last, limits.begin, limits.end))};
}

CANVORA_WIDE_LOOPS static void draw_run(uint32_t* __restrict out, const uint32_t* __restrict tile, int row_width,
                                        int32_t x, int32_t y, Fixed step_x, Fixed step_y, int count)
{
    for (int i = 0; i < count; ++i)
        out[i] = tile[((y + i * step_y) >> 16) * row_width + ((x + i * step_x) >> 16)];
}

// The same from a reduced tile. `places` holds the place of each pixel of the full one.
static void draw_reduced_run(uint32_t* out, const uint32_t* tile, int row_width, const uint8_t* places, int32_t x,
                             int32_t y, Fixed step_x, Fixed step_y, int count)
{
    for (int i = 0; i < count; ++i, x += step_x, y += step_y)
        out[i] = tile[places[y >> 16] * row_width + places[x >> 16]];
}

static TurnedGrid turned_grid(const PictureView& view)
{
    const ViewMatrix& m = view.inverse;
    return {slope_of(view.scroll_origin.x, view.window_origin, m.xx, m.xy),
            slope_of(view.scroll_origin.y, view.window_origin, m.yx, m.yy)};
}

// Brings `part`, a rectangle of the document in one tile, to where it is seen within `where`.
static void draw_turned_tile(const TurnedGrid& grid, const ComposedTile& tile, int step, const Rect& part, const Rect& where)
{
    std::array<uint8_t, tile_side> places;
    for (int i = 0; i < tile_side; ++i)
        places[size_t(i)] = uint8_t(i / step);
    const int top = part.top - part.top % tile_side, left = part.left - part.left % tile_side;
    for (int v = where.top; v < where.bottom; ++v) {
        Stretch run = {where.left, where.right};
        run = stretch_inside(grid.x.at(0, v), grid.x.across, int64_t(part.left) << 16, int64_t(part.right) << 16, run);
        run = stretch_inside(grid.y.at(0, v), grid.y.across, int64_t(part.top) << 16, int64_t(part.bottom) << 16, run);
        const int count = run.end - run.begin;
        if (count <= 0)
            continue;
        const int32_t x = int32_t(grid.x.at(run.begin, v) - (int64_t(left) << 16));
        const int32_t y = int32_t(grid.y.at(run.begin, v) - (int64_t(top) << 16));
        uint32_t* out = band.row(v) + (run.begin - band.area.left);
        if (step == 1)
            draw_run(out, tile.pixels, tile.row_width, x, y, grid.x.across, grid.y.across, count);
        else
            draw_reduced_run(out, tile.pixels, tile.row_width, places.data(), x, y, grid.x.across, grid.y.across, count);
    }
}

static Rect bounds_with_margin(const Corners& corners)
{
    Rect bounds = bounds_of_corners(corners);
    mtb_inset_rect(bounds, -2, -2);         // corners are rounded on their way
    return bounds;
}

static Rect whole_blocks(const Rect& r, int step)
{
    return make_rect(r.top / step * step, r.left / step * step, (r.bottom + step - 1) / step * step,
                     (r.right + step - 1) / step * step);
}

void draw_rotated_picture(Redraw& redraw)
{
    const Picture& picture = redraw.picture;
    const PictureView& view = picture.view;
    const int step = redraw.plan.step;
    const bool output_previewed = std::exchange(redraw.plan.output_preview, false);     // the whole band, at the end
    if (!begin_band(redraw.wanted.bounds))
        return;

    const TurnedGrid grid = turned_grid(view);
    Region left_out;
    Rect seen;
    if (mtb_intersect_rect(bounds_with_margin(window_rect_corners_to_picture(view, band.area)), whole_picture(picture), seen)) {
        visit_tiles(seen, [&](int column, int row, const Rect& part) {
            Region piece;
            mtb_rect_region(piece, bounds_with_margin(picture_rect_corners_to_window(view, part)));
            mtb_intersect_region(piece, redraw.wanted, piece);
            if (mtb_empty_region(piece))
                return;
            if (leave_piece(redraw, piece))
                mtb_union_region(left_out, piece, left_out);
            else
                draw_turned_tile(grid, compose_canvas_tile(redraw.plan, column, row, whole_blocks(part, step)), step, part,
                                 piece.bounds);
        });
    }

    if (output_previewed)
        plugin_hooks.preview_output(band.pixels.get(), rect_width(band.area), rect_height(band.area), rect_width(band.area));
    Region finished;
    mtb_difference_region(redraw.wanted, left_out, finished);
    mtb_set_clip(finished);
    PixMap map;
    map.pixels = reinterpret_cast<uint8_t*>(band.pixels.get());
    map.row_bytes = rect_width(band.area) * 4;
    map.bounds = band.area;
    copy_bits_to_port(map, band.area, band.area);
}

}  // namespace canvora
