#include "color/active_colors.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/dab_colors.h"
#include "brush/dabs/dab_writers.h"
#include "picture/pixels/color_math.h"
#include "script/recorder/recording.h"
#include "shell/commands/announcements.h"

#include <utility>

namespace canvora {

ActiveColors active_colors;
bool color_palette_shows_rgb = false;
bool printable_colors_only = false;

static ActiveColor& color_of(ColorSide side)
{
    return side == ColorSide::current ? active_colors.current : active_colors.background;
}

ActiveColor& active_color() { return color_of(active_colors.active); }

void show_colors()
{
    const auto [rgb, hls] = active_color();
    const auto byte = [](uint32_t word, int shift) { return int(word >> shift & 255); };
    const auto show_channel = [](const char* name, int value) {
        announce_fixed(name, value * fixed_one);
        announce_int(name, value);
    };
    show_channel("Color Red", byte(rgb, 16));
    show_channel("Color Green", byte(rgb, 8));
    show_channel("Color Blue", byte(rgb, 0));
    announce_int("Color Hue", byte(hls, 24) * 100 >> 8);
    announce_int("Color Saturation", byte(hls, 16) * 100 / 255);
    announce_int("Color Value", byte(hls, 8) * 100 / 255);
    announce_redraw("Current Color");
    announce_formatted("Current Color", rgb);
    announce_redraw("Background Color");
}

static void give_colors_to_brush()
{
    set_paint_color(current_color());
    set_paint_color2(background_color());
    if (method_procs.has_ramp)
        build_color_ramp();
}

static void change_color(ColorSide side, uint32_t rgb)
{
    rgb &= 0xFFFFFF;
    color_of(side) = {rgb, rgb_to_hls(rgb)};
    give_colors_to_brush();
    show_colors();
}

static void record_color(ColorSide side)
{
    static constexpr TokenName names[] = {"background_color", "color"};
    record_command(names[int(side)], {color_of(side).rgb});
}

void set_color(ColorSide side, uint32_t rgb)
{
    change_color(side, rgb);
    record_color(side);
}

void set_active_color(uint32_t rgb) { set_color(active_colors.active, rgb); }

void propagate_active_color() { change_color(active_colors.active, active_color().rgb); }

void activate_color(ColorSide side)
{
    active_colors.active = side;
    show_colors();
}

void swap_colors()
{
    std::swap(active_colors.current, active_colors.background);
    give_colors_to_brush();
    show_colors();
    record_color(ColorSide::current);
    record_color(ColorSide::background);
}

uint32_t varied_current_color()
{
    const uint32_t color = dab_params.paint_color;
    vary_dab_color();
    return std::exchange(dab_params.paint_color, color);
}

void set_printable_colors_only(bool on)
{
    printable_colors_only = on;
    give_colors_to_brush();
    show_colors();
    announce_state("Printable Color Only", on);
}

}  // namespace canvora
