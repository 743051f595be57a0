/*
 * Works out where the rulers lie, how their ticks are spaced and where a place of the picture
 * falls in the window. ruler_scale enlarges a base interval until it is long enough on the screen
 * and then divides it. Places go through picture_place_to_window as doubles, and window_pixel
 * makes them whole pixels at the very end, so drawing and clicks agree.
 */
#include "palettes/rulers/ruler_scale.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/units.h"
#include "picture/document/picture.h"

#include <cmath>

namespace canvora {

Rect ruler_corner_rect(const Picture& document)
{
    const Rect& content = document.view.content;
    return make_rect(content.top, content.left, content.top + ruler_thickness, content.left + ruler_thickness);
}

Rect ruler_rect(const Picture& document, Ruler ruler)
{
    const Rect corner = ruler_corner_rect(document), &content = document.view.content;
    return ruler == Ruler::top ? Rect{corner.top, corner.right, corner.bottom, content.right}
                               : Rect{corner.bottom, corner.left, content.bottom, corner.right};
}

double ruler_resolution(const Picture* document_or_null)
{
    // A resolution that is not a number fails both comparisons and gives 72 as well.
    const bool usable = document_or_null && document_or_null->resolution >= 0.1 && document_or_null->resolution <= 1e6;
    return usable ? document_or_null->resolution : 72;
}

// A negative zoom index means reduction: with factor 4 a picture pixel takes 0.25 window pixels,
// not 4.
double view_scale(const PictureView& view) { return view.zoom_index < 0 ? 1.0 / get_zoom_factor(view) : get_zoom_factor(view); }

// Reduced lengths come out a little long. This only chooses intervals; it never places a tick.
static double to_screen_length(const PictureView& view, double length)
{
    // With factor 4, (4 + 1) / 2 is 2 in whole numbers, so 100 pixels count as 102 / 4 = 25.5.
    return (length + (view.zoom_index < 0 ? (get_zoom_factor(view) + 1) / 2 : 0)) * view_scale(view);
}

// The finest division that leaves its ticks 3 pixels apart.
static int count_subdivisions(int units, double screen_length)
{
    const auto fits = [&](int count) { return screen_length / count >= 3; };
    switch (units) {
    case unit_inches: return fits(16) ? 16 : fits(8) ? 8 : 4;
    case unit_cm: return fits(10) ? 10 : 5;
    case unit_points: case unit_picas: return fits(12) ? 12 : fits(6) ? 6 : 3;
    // About 10 screen pixels for each tick. The caller passes at least 24, so this gives 2 or more
    // and never 0.
    default: return int(screen_length / 10);
    }
}

RulerScale ruler_scale(const Picture& document)
{
    constexpr double base_intervals[] = {50, 1, 2, 36, 6}, shortest_on_screen = 24;       // from unit_pixels on
    // Stored units may be outside this range; clamping keeps the index inside the table.
    const int units = std::clamp<int>(document.rulers.units, unit_pixels, unit_picas);
    const PictureView& view = document.view;
    RulerScale scale = {base_intervals[units - unit_pixels]};
    // Each round at least doubles the interval. In pixels with a reduction of 4, 50 comes to 13 on
    // the screen and is too short; 200 comes to 50.5 and gets 5 subdivisions.
    for (;; scale.major_units *= std::max(2, get_zoom_factor(view))) {
        scale.major_pixels = units_to_pixels(scale.major_units, units, ruler_resolution(&document));
        if (const double length = to_screen_length(view, scale.major_pixels); length >= shortest_on_screen) {
            scale.subdivisions = count_subdivisions(units, length);
            return scale;
        }
    }
}

Place picture_place_to_window(const PictureView& view, Place place)
{
    constexpr double one = fixed_one;
    // Scrolling is taken off in picture pixels, before scaling or rotation; the window origin is
    // added afterwards in window pixels.
    const double x = place.x - view.scroll_origin.x / one, y = place.y - view.scroll_origin.y / one;
    const RealMatrix& m = view.forward;
    const Place way = view.rotated ? Place{m.xx * x + m.xy * y, m.yx * x + m.yy * y}
                                   : Place{x * view_scale(view), y * view_scale(view)};
    return {way.x + view.window_origin.x / one, way.y + view.window_origin.y / one};
}

Place ruler_origin_in_window(const Picture& document)
{
    return picture_place_to_window(document.view,
                                   {fixed_to_real(document.rulers.origin_x), fixed_to_real(document.rulers.origin_y)});
}

// The clamp keeps the conversion to int within range. The small addition lifts a place that lies
// just below a whole pixel up to it, and floor takes -0.5 to -1 where a plain conversion would
// give 0.
int window_pixel(double position) { return int(std::floor(std::clamp(position, -30000.0, 30000.0) + 15.0 / fixed_one)); }

}  // namespace canvora
