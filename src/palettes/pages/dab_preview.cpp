/*
 * Draws the current dab into its palette area, as outlines or as a rendered dab, and switches
 * between the two on a click. draw_brush_dab_preview scales the sizes by the document's zoom and
 * picks the way of drawing; the outlines then turn each pixel's distance from the middle into a
 * shade. The settings drawn are kept in drawn_dab, so that refresh_dab_preview can tell whether
 * the area is out of date.
 */
#include "palettes/pages/dab_preview.h"

#include "brush/dabs/dab_set.h"
#include "foundation/basics/fixed_math.h"
#include "palettes/kit/control_procs.h"
#include "picture/document/picture.h"
#include "shell/commands/announcements.h"

#include <cmath>

namespace canvora {

constexpr uint32_t white = 0xFFFFFF, black = 0, gray = 0x808080, all_channels = 0x010101;

static bool dab_preview_rendered = false;

static double view_scale()
{
    if (!current_picture || current_picture->view.zoom_index == no_view)
        return 1;
    const double factor = get_zoom_factor(current_picture->view);
    // A negative index inverts the factor: 4 shows the dab at a quarter of its size.
    return current_picture->view.zoom_index < 0 ? 1 / factor : factor;
}

// `color_at` takes a pixel's place from the middle.
template <class Color> static void fill_from_middle(Pic& picture, Color color_at)
{
    // With an even size the middle lies right of and below the center: a width of 10 gives x from
    // -5 to 4.
    const int height = picture.bounds.bottom, width = picture.bounds.right;
    auto out = picture.pixels.begin();
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x)
            *out++ = color_at(x - width / 2, y - height / 2);
    }
}

namespace {

// The smooth rim of a circle, in squared distances from its middle.
struct Rim {
    // A radius of 10 reaches from 9.5 to 10.5, squared and rounded to 90 and 110. A pixel at 100
    // is then half way, and level gives 127.
    explicit Rim(double radius)
        : inner(radius < 0.5 ? 0 : std::llround((radius - 0.5) * (radius - 0.5))),
          outer(std::llround((radius + 0.5) * (radius + 0.5))) {}
    // Asked just for values between inner and outer, which then differ, so nothing is divided by
    // zero even for a radius of 0.
    uint32_t level(int64_t squared) const { return uint32_t(65536 * (squared - inner) / (outer - inner) / 257); }
    int64_t inner, outer;
};

}  // namespace

// Black up to the smallest size, gray up to the largest.
static void draw_round_outline(Pic& picture, double smallest, double largest)
{
    const Rim small(smallest), large(largest);
    fill_from_middle(picture, [&](int x, int y) {
        const int64_t squared = int64_t(x) * x + int64_t(y) * y;
        if (squared >= large.outer)
            return white;
        if (smallest == largest)
            return squared <= large.inner ? black : large.level(squared) * all_channels;
        // Tests go from the outside in, so where the two rims overlap the larger one wins. Its
        // shade rises from gray to white, 128 to 255.
        if (squared > large.inner)
            return (128 + large.level(squared) / 2) * all_channels;
        if (squared >= small.outer)
            return gray;
        return squared <= small.inner ? black : small.level(squared) / 2 * all_channels;
    });
}

// The same for a squeezed dab: distances are measured as if it were turned back and made round.
static void draw_size_preview(Pic& picture, const BrushDabSettings& dab, double smallest, double largest)
{
    // A squeeze of at least 1 / fixed_one keeps the division below from meeting zero.
    const double angle = fixed_to_real(dab.angle), squeeze = double(std::max(dab.squeeze, 1)) / fixed_one;
    const double cosine = std::cos(angle), sine = std::sin(angle);
    fill_from_middle(picture, [&](int x, int y) {
        // The middle has no direction, and half_pixel would divide zero by zero.
        if (x == 0 && y == 0)
            return black;
        const double along = x * cosine - y * sine, across = (x * sine + y * cosine) / squeeze;
        const double distance = std::sqrt(along * along + across * across);
        // Half a pixel in the stretched measure of this direction. Where squeezing makes distances
        // longer the rim widens with them, so it stays about one pixel wide in the picture.
        const double half_pixel = distance / std::sqrt(double(x) * x + double(y) * y) / 2;
        const auto rim = [&](double radius, double half_range) {
            // Runs from 0 at half a pixel inside the radius to twice half_range at half a pixel
            // outside: 127.5 spans 0 to 255, and 63.5 spans 0 to 127.
            return uint32_t(std::lround((half_pixel + distance - radius) / half_pixel * half_range));
        };
        if (distance > largest + half_pixel)
            return white;
        if (distance > largest - half_pixel)
            return (smallest == largest ? rim(largest, 127.5) : 128 + rim(largest, 63.5)) * all_channels;
        if (distance > smallest + half_pixel)
            return gray;
        return distance > smallest - half_pixel ? rim(smallest, 64) * all_channels : black;
    });
}

static BrushDabSettings drawn_dab;

static void draw_brush_dab_preview(PaletteObject&, Pic& picture)
{
    const BrushDabSettings& dab = drawn_dab = current_brush.dab;
    const double scale = view_scale() / fixed_one;
    const double smallest = scale * std::max(dab.min_size, 0), largest = scale * std::max(dab.max_size, 0);
    if (dab.flags & dab_is_pixel) {
        fill_from_middle(picture, [](int x, int y) { return x == 0 && y == 0 ? black : white; });
    } else if (dab_preview_rendered) {
        // The geometric mean stands for the range: sizes 4 and 16 are rendered at 8. The cap keeps
        // size * fixed_one within 32 bits.
        const double size = std::min(std::sqrt(smallest * largest), double(INT16_MAX));
        render_dab_preview(dab, Fixed(size * fixed_one), dab.angle, picture.pixels, picture.bounds.right, picture.bounds.bottom);
    } else if (dab.squeeze == fixed_one || dab.flags & dab_has_bristles) {       // bristles always stand in a circle
        draw_round_outline(picture, smallest, largest);
    } else {
        draw_size_preview(picture, dab, smallest, largest);
    }
}

static bool toggle_dab_preview_mode(PaletteObject&, Event&)
{
    dab_preview_rendered = !dab_preview_rendered;
    announce_redraw("Brush Dab Preview");
    return true;
}

void refresh_dab_preview()
{
    // The pixels of a captured dab are no part of its settings.
    if (current_brush.dab != drawn_dab || drawn_dab.flags & dab_is_captured)
        announce_redraw("Brush Dab Preview");
}

void register_dab_preview()
{
    static constexpr AreaContent contents[] = {{"Brush Dab Preview", draw_brush_dab_preview}};
    static constexpr AreaClick clicks[] = {{"Toggle Brush Dab Preview", toggle_dab_preview_mode}};
    register_area_contents(contents);
    register_area_clicks(clicks);
}

}  // namespace canvora
