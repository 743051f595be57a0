/*
 * Turns places on the ring, strip and triangle into colors and back, through the packed HLS value
 * of the active color: hue in the top byte, then saturation, then lightness. A tracker tests the
 * hit, works out the color of the press and hands drag_color its own function from point to color,
 * which is asked again at each move. The place functions go the other way, from the active color
 * to the marker. The triangle's picture also depends on the hue and is recolored when that
 * changes.
 */
#include "color/active_colors.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/basics/rects.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/control_procs.h"
#include "palettes/pages/color_page.h"
#include "picture/pixels/color_models.h"
#include "platform/base/cpu.h"
#include "platform/windows/windows.h"

// The ring and the strip choose the hue, the triangle saturation and lightness. While they are
// dragged the color is made from these three, so that black and grays keep their hue.

namespace canvora {

constexpr Fixed full_turn = 411776;     // 2 pi
// The top byte of a pixel is its transparency, so a pixel below this value shows at least partly.
constexpr uint32_t transparent = 0xFF000000;

static int active_hue() { return int(active_color().hls >> 24); }
static uint32_t with_hue(int hue) { return (active_color().hls & 0x00FFFFFF) | uint32_t(hue) << 24; }

static void move_marker(PaletteObject& picker, int top, int left)
{
    offset_rect(picker.marker_bounds, left - picker.marker_bounds.left, top - picker.marker_bounds.top);
}

static void center_marker(PaletteObject& picker, int v, int h)
{
    move_marker(picker, v - rect_height(picker.marker_bounds) / 2, h - rect_width(picker.marker_bounds) / 2);
}

bool hits_picker_picture(const PaletteObject& picker, Point where)
{
    const Pic* picture = picker.pictures[main_picture].get();
    // The pixel is looked up in the picture's own coordinates. Both rectangles are tested, because
    // the picture may be smaller than the picker and the index must stay within its pixels.
    const Point at = {int16_t(where.v - picker.bounds.top), int16_t(where.h - picker.bounds.left)};
    return picture && mtb_point_in_rect(where, picker.bounds) && mtb_point_in_rect(at, picture->bounds)
        && picture->pixels[size_t(at.v) * size_t(picture->bounds.right) + size_t(at.h)] < transparent;
}

// Follows the mouse from `press` until the release, and records only the last color.
// `first_hls` is the color of the press itself.
static bool drag_color(const PaletteObject& picker, Point press, uint32_t first_hls,
                       uint32_t (*hls_at)(const PaletteObject& picker, Point where))
{
    // Set before the loop, so a click without a move chooses a color too.
    set_active_hls(first_hls);
    Point last = press;
    for (bool down = true; down;) {
        repaint_palettes();
        // The mouse is read after the button, and once more when the button is up, so the point of
        // release still counts.
        down = mtb_still_down();
        Point mouse;
        mtb_get_mouse(mouse);
        if (std::exchange(last, mouse) == mouse)
            continue;
        if (const uint32_t hls = hls_at(picker, mouse); hls != active_color().hls)
            set_active_hls(hls);
    }
    finish_color_choice();
    return true;
}

// The ring. Blue lies straight below its middle, and hues grow clockwise.

static Point middle_of(const Rect& r) { return {int16_t((r.top + r.bottom) / 2), int16_t((r.left + r.right) / 2)}; }

static uint32_t ring_color(const PaletteObject& ring, Point where)
{
    const Point middle = middle_of(ring.bounds);
    const Fixed angle = mtb_fixed_atan2(where.h - middle.h, middle.v - where.v);
    const Fixed turns = mtb_fixed_div(angle < 0 ? angle + full_turn : angle, full_turn);
    // A full turn becomes 256 hues. The angle grows against the clock from the right, so it is
    // negated, and the 64 moves hue 0 to the bottom. Straight below, turns is three quarters or
    // 0xC000, which rounds to 192, and -64 - 192 masked to a byte is 0. Straight left gives 128
    // and so hue 64.
    return with_hue((-64 - ((turns + 0x80) >> 8)) & 0xFF);
}

static bool track_color_hue_ring(PaletteObject& ring, Event& event)
{
    const Point first = {int16_t(event.where.v + 1), int16_t(event.where.h + 1)};
    return hits_picker_picture(ring, event.where) && drag_color(ring, event.where, ring_color(ring, first), ring_color);
}

static void place_hue_ring_indicator(PaletteObject& ring)
{
    constexpr int from_rim = 15;
    // Undoes ring_color: the masked byte times 256 is a Fixed share of a turn. Hue 0 gives 192,
    // then 0xC000, three quarters of a turn and so straight below.
    const Fixed angle = mtb_fixed_mul(((-64 - active_hue()) & 0xFF) * 256, full_turn);
    const auto along = [](Fraction share, int size) {
        // A Fraction has 30 bits behind the point and a Fixed has 16, hence the shift by 14.
        return round_fixed(mtb_fixed_mul(share >> 14, (size / 2 - from_rim) * fixed_one));
    };
    const Point middle = middle_of(ring.bounds);
    center_marker(ring, middle.v - along(mtb_fraction_sin(angle), rect_height(ring.bounds)),
                  middle.h - 1 + along(mtb_fraction_cos(angle), rect_width(ring.bounds)));
}

// The strip

static uint32_t strip_color(const PaletteObject& strip, Point where)
{
    // At least 1, so that a strip one pixel wide doesn't divide by zero. In a strip 256 wide each
    // column is one hue, and a drag past the ends stays at 0 or 255.
    const int last = std::max(1, rect_width(strip.bounds) - 1);
    return with_hue(std::clamp(where.h - strip.bounds.left, 0, last) * 255 / last);
}

static bool track_horizontal_hue_picker(PaletteObject& strip, Event& event)
{
    return mtb_point_in_rect(event.where, strip.bounds)
        && drag_color(strip, event.where, strip_color(strip, event.where), strip_color);
}

static void place_horizontal_hue_indicator(PaletteObject& strip)
{
    const int h = strip.bounds.left + (rect_width(strip.bounds) * active_hue() >> 8);
    move_marker(strip, strip.bounds.bottom - 4, h - rect_width(strip.marker_bounds) / 2);
}

// The triangle: white at the top left, black at the bottom left, the pure hue at the right.

namespace {

// Holds the last row and column, not the size. Rows widen down to the middle and narrow again:
// with last_row 100 and last_column 50, rows 25 and 75 both end at column 25, and row 50 at column
// 50.
struct Triangle {
    int last_row = 0, last_column = 0;
    int middle_row() const { return last_row / 2; }
    int last_column_of(int row) const
    {
        return std::min(std::min(row, last_row - row) * last_column / middle_row(), last_column);
    }
};

}  // namespace

// Nothing for a picture that is missing, too low, or too large for the arithmetic.
static std::optional<Triangle> triangle_of(const PaletteObject& picker)
{
    constexpr int largest_side = 4096;
    const Pic* picture = picker.pictures[main_picture].get();
    // Three rows are the fewest for which middle_row() isn't 0, and it is divided by.
    if (!picture || picture->bounds.bottom < 3 || std::max(picture->bounds.bottom, picture->bounds.right) > largest_side)
        return std::nullopt;
    return Triangle{picture->bounds.bottom - 1, picture->bounds.right - 1};
}

// Pixels beyond `last` keep their transparency: they are the smooth edge, or not seen.
CANVORA_WIDE_LOOPS static void color_triangle_row(uint32_t* pixels, int count, int last, uint32_t hue_and_lightness)
{
    // In floats, which vectorise; the half keeps whole quotients from falling short.
    const float per_column = 1.0f / float(std::max(last, 1));
    for (int x = 0; x < count; ++x) {
        // Saturation runs from 0 at the left to 255 at last: with last 10, x 5 gives 127.
        const uint32_t saturation = uint32_t(int32_t((float(std::min(x, last) * 255) + 0.5f) * per_column));
        pixels[x] = hls_to_pixel(hue_and_lightness | saturation << 16) | (x <= last ? 0 : pixels[x] & transparent);
    }
}

static void build_color_triangle(PaletteObject& picker)
{
    const std::optional<Triangle> triangle = triangle_of(picker);
    // The exchange stores the new hue while comparing the old one, so the picture is built once
    // for each change of hue. The triangle is tested first, so an unusable picture leaves the key
    // alone.
    if (!triangle || std::exchange(picker.picture_key, active_hue()) == active_hue())
        return;
    const int width = triangle->last_column + 1;
    for (int row = 0; row <= triangle->last_row; ++row) {
        const int lightness = (triangle->last_row - row) * 255 / triangle->last_row;
        color_triangle_row(&picker.pictures[main_picture]->pixels[size_t(row * width)], width,
                           triangle->last_column_of(row), uint32_t(active_hue()) << 24 | uint32_t(lightness) << 8);
    }
}

// A point outside counts as the nearest one on the edge.
static uint32_t triangle_color(const PaletteObject& picker, Point where)
{
    // Needs a usable picture: track_color_triangle tests for one before the drag can call this.
    const Triangle triangle = *triangle_of(picker);
    const int x = where.h - picker.bounds.left - 1, y = where.v - picker.bounds.top - 1;
    const int c = triangle.last_column, m = triangle.middle_row();
    const bool upper = y <= m;
    const int depth = upper ? y : triangle.last_row - y;        // from the white or the black corner
    // A share of 1 is 65536, and 65536 / 257 is 255, so shares from 0 to 1 cover the whole byte.
    const auto level = [](Fixed share) { return std::clamp(share / 257, 0, 255); };
    const auto color = [](int saturation, int lightness) {
        return (active_color().hls & 0xFF0000FF) | uint32_t(saturation) << 16 | uint32_t(lightness) << 8;
    };
    const auto from_corner = [&](Fixed share) { return upper ? 255 - level(share) : level(share); };

    if (x <= 0)
        return color(0, 255 - level(mtb_fixed_ratio(y, triangle.last_row)));
    // Inside the slanting edge, x / c is at most depth / m; the products say so without a
    // division. As x is above 0 here, depth must be too, and row_width can't be 0. With c and m
    // 50, depth 25 and x 10, the row is 25 wide and the saturation 10/25 of full.
    if (c * depth - m * x >= 0) {
        const Fixed row_width = mtb_fixed_mul(mtb_fixed_ratio(depth, m), c * fixed_one);
        return color(level(mtb_fixed_div(x * fixed_one, row_width)), from_corner(mtb_fixed_ratio(depth, triangle.last_row)));
    }
    // Projects the point onto the slanting edge: 0 is the white or black corner, 1 the tip at the
    // right.
    const Fixed along_edge = mtb_fixed_div(c * x + m * depth, c * c + m * m);
    if (along_edge >= fixed_one)
        return color(255, 128);
    // Halved because the tip lies midway between white and black. Half way along the upper edge
    // the share is a quarter, level gives 63, and the lightness is 192.
    return along_edge <= 0 ? color(0, from_corner(0)) : color(255, from_corner(along_edge / 2));
}

static bool track_color_triangle(PaletteObject& picker, Event& event)
{
    return triangle_of(picker) && hits_picker_picture(picker, event.where)
        && drag_color(picker, event.where, triangle_color(picker, event.where), triangle_color);
}

static void place_triangle_indicator(PaletteObject& picker)
{
    const std::optional<Triangle> triangle = triangle_of(picker);
    if (!triangle)
        return;
    const auto share = [](int shift) { return mtb_fixed_ratio(int(active_color().hls >> shift & 255), 255); };
    // Lightness 255 puts the marker in the top row and 0 in the last. The row comes first, since
    // saturation is measured along that row's own width.
    const int row = round_fixed(mtb_fixed_mul(triangle->last_row * fixed_one, fixed_one - share(8)));
    const int column = round_fixed(mtb_fixed_mul(triangle->last_column_of(row) * fixed_one, share(16)));
    center_marker(picker, picker.bounds.top + row, picker.bounds.left + column);
}

static bool click_swap_colors(PaletteObject& button, Event& event)
{
    if (!mtb_point_in_rect(event.where, button.bounds))
        return false;
    swap_colors();
    return true;
}

void register_color_pickers()
{
    static constexpr PickerProcs pickers[] = {
        {"Color Hue Ring", track_color_hue_ring, place_hue_ring_indicator},
        {"Horizontal Hue Picker", track_horizontal_hue_picker, place_horizontal_hue_indicator},
        {"Color Triangle", track_color_triangle, place_triangle_indicator, build_color_triangle},
        {"Swap Colors", click_swap_colors},
    };
    register_pickers(pickers);
}

}  // namespace canvora
