/*
 * Draws the color swatches and the square of numbers, and connects the clicks and sliders of the
 * color pages to the active colors. Each drawing reads the colors anew, and drawn_varied remembers
 * whether the last varied swatch was a random one. The two show functions have to deal with color
 * pages that are docked in Art Materials as well as those torn off into windows of their own.
 */
#include "palettes/pages/color_page.h"

#include "color/active_colors.h"
#include "color/color_commands.h"
#include "foundation/basics/random.h"
#include "foundation/basics/text.h"
#include "foundation/dialogs/messages.h"
#include "foundation/sliders/palette_font.h"
#include "palettes/kit/control_procs.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/torn_off_pages.h"
#include "platform/controls/look.h"
#include "platform/drawing/drawing.h"
#include "shell/commands/announcements.h"

namespace canvora {

// Swatches

static bool drawn_varied = false;

// Drawing a palette puts the random sequence back. From a fixed start the swatch holds still.
static void fill_with_varied_color(Pic& picture)
{
    set_random_state(0x5EED5EED);
    drawn_varied = colors_vary();
    if (drawn_varied)
        std::ranges::generate(picture.pixels, varied_current_color);
    else
        fill_pic_rect(picture, picture.bounds, current_color());
}

void refresh_varied_swatches()
{
    // The old state counts as well as the new one: a swatch drawn with variation must become plain
    // when the new brush has none. If neither varies, the swatch would look the same and the
    // redraw is spared.
    if (drawn_varied || colors_vary())
        announce_redraw("Current Color");
}

// The frame of the active color is twice as wide.
static void frame_swatch(Pic& picture, ColorSide side)
{
    const int height = picture.bounds.bottom, width = picture.bounds.right;
    // A frame is never thicker than the picture, so the edges stay inside it: at a height of 1,
    // the active side's 2 is cut to 1.
    const int frame = std::min({active_colors.active == side ? 2 : 1, height, width});
    for (const Rect& edge : {make_rect(0, 0, frame, width), make_rect(height - frame, 0, height, width),
                             make_rect(0, 0, height, frame), make_rect(0, width - frame, height, width)})
        fill_pic_rect(picture, edge, look::black);
}

static void render_current_color_swatch(PaletteObject&, Pic& picture)
{
    fill_with_varied_color(picture);
    frame_swatch(picture, ColorSide::current);
}

static void render_background_color_swatch(PaletteObject&, Pic& picture)
{
    fill_pic_rect(picture, picture.bounds, background_color());
    frame_swatch(picture, ColorSide::background);
}

static void render_flat_color_swatch(PaletteObject&, Pic& picture) { fill_pic_rect(picture, picture.bounds, current_color()); }
static void render_variable_color_swatch(PaletteObject&, Pic& picture) { fill_with_varied_color(picture); }

static void render_hsv_square(PaletteObject& area)
{
    constexpr int first_hsv_letter = 160, first_rgb_letter = 255;
    const bool rgb = color_palette_shows_rgb;
    const std::array<int, 3> numbers = rgb ? active_color_channels() : active_color_percents();
    set_readout_font();
    set_fore_color(look::black);
    for (int i = 0; i < 3; ++i) {
        // The three letters of a mode are consecutive strings, so i picks the letter and its
        // number together.
        const std::string letter = mtb_get_indexed_string(general_strings, (rgb ? first_rgb_letter : first_hsv_letter) + i);
        // The lines are 9 pixels apart, at 10, 19 and 28 below the top.
        mtb_move_to(area.bounds.left + 2, area.bounds.top + 10 + 9 * i);
        mtb_draw_string(letter + ':' + format_short_number(numbers[size_t(i)], !rgb));
    }
}

// Pages

static int art_material_index(const PaletteRecord& palette)
{
    // State 0 and the compact and RGB pages all count as material 0, the colors. Any other state n
    // is material n - 1.
    const int state = palette.current_state_number;
    return state == 0 || state == compact_color_page || state == rgb_color_page ? 0 : state - 1;
}

void show_color_layout()
{
    PaletteRecord* palette = find_palette(art_materials_palette);
    if (!palette)
        return;
    for (const ColorPage page : {standard_color_page, compact_color_page, rgb_color_page}) {
        // Torn-off color pages are docked first, so the page of the layout is back in the palette
        // before the switch below.
        if (PaletteRecord* torn_off = find_torn_off_page(art_materials_palette, page))
            redock_palette_state(*torn_off);
    }
    // Another material stays in view, though the color pages were docked all the same.
    if (art_material_index(*palette) != 0)
        return;
    switch_palette_state(*palette, standard_color_page, false);     // stands for the page of the layout
    announce_int("Current Art Material", 0);
}

void show_color_palette_page()
{
    PaletteRecord* palette = find_palette(art_materials_palette);
    if (!palette)
        return;
    // Asked before the switch, since the answer decides two steps: just a docked page needs the
    // palette itself made visible and the material announced.
    const bool docked = find_palette_state(*palette, page_for_number(*palette, standard_color_page));
    if (docked)
        set_palette_visible(*palette, true);
    switch_palette_state(*palette, standard_color_page, true);      // or brings its own window to the front
    if (docked)
        announce_int("Current Art Material", 0);
}

static bool show_color_palette(PaletteObject&, Event&)
{
    show_color_palette_page();
    return true;
}

template <ColorSide side> static bool choose_side(PaletteObject&, Event&)
{
    // A click on the side that is already active changes nothing, but still returns true.
    if (active_colors.active != side)
        activate_color(side);
    return true;
}

static bool toggle_square(PaletteObject&, Event&)
{
    toggle_hsv_rgb_square();
    return true;
}

// Sliders. These record every move.

static SliderProcs channel_slider(std::string_view command, int channel)
{
    // Channels are whole numbers and sliders work in Fixed, so a channel of 255 is reported as 255
    // * fixed_one. The setter passes the Fixed value on as it is. Both callbacks copy channel,
    // because they outlive this call.
    return {command, [=] { return active_color_channels()[size_t(channel)] * fixed_one; },
            [=](Fixed value) { set_active_color_channel(channel, value); }};
}

static SliderProcs variability_slider(std::string_view command, Variability which)
{
    // Unlike a channel, the variability goes through unscaled in both directions.
    return {command, [=] { return color_variability(which); }, [=](Fixed value) { set_color_variability(which, value); }};
}

void register_color_page()
{
    // The HSV square has two callbacks: the first fills its picture with white, the second writes
    // the letters and numbers, placed by the bounds of the area instead of the picture.
    static constexpr AreaContent contents[] = {
        {"Current Color", render_current_color_swatch},
        {"Background Color", render_background_color_swatch},
        {"Flat Color", render_flat_color_swatch},
        {"Variable Color", render_variable_color_swatch},
        {"HSV Square", [](PaletteObject&, Pic& picture) { fill_pic_rect(picture, picture.bounds, look::white); },
         render_hsv_square},
    };
    static constexpr AreaClick clicks[] = {
        {"Set Current Color", choose_side<ColorSide::current>},
        {"Set Background Color", choose_side<ColorSide::background>},
        {"Show Color Palette", show_color_palette},
        {"Toggle HSV RGB Square", toggle_square},
    };
    // The channel numbers index the array of active_color_channels(), so they must keep its order
    // of red, green and blue.
    const SliderProcs sliders[] = {
        channel_slider("Set Red", 0), channel_slider("Set Green", 1), channel_slider("Set Blue", 2),
        variability_slider("Set Color Variability Hue", Variability::hue),
        variability_slider("Set Color Variability Saturation", Variability::saturation),
        variability_slider("Set Color Variability Value", Variability::value),
    };
    register_area_contents(contents);
    register_area_clicks(clicks);
    register_sliders(sliders);
    register_color_pickers();
}

}  // namespace canvora
