#include "color/active_colors.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/dab_colors.h"
#include "materials/gradations/gradation_editor.h"
#include "materials/gradations/gradation_library.h"
#include "picture/pixels/color_math.h"
#include "script/recorder/recording.h"
#include "shell/commands/announcements.h"

#include <utility>

namespace canvora {

ActiveColors active_colors;
bool color_palette_shows_rgb = false;

static ActiveColor& color_of(ColorSide side)
{
    return side == ColorSide::current ? active_colors.current : active_colors.background;
}

ActiveColor& active_color() { return color_of(active_colors.active); }

static int byte_of(uint32_t word, int shift) { return int(word >> shift & 255); }

std::array<int, 3> active_color_channels()
{
    const uint32_t rgb = active_color().rgb;
    return {byte_of(rgb, 16), byte_of(rgb, 8), byte_of(rgb, 0)};
}

std::array<int, 3> active_color_percents()
{
    const uint32_t hls = active_color().hls;
    return {byte_of(hls, 24) * 100 >> 8, byte_of(hls, 16) * 100 / 255, byte_of(hls, 8) * 100 / 255};
}

void show_colors()
{
    static constexpr std::string_view channel_names[] = {"Color Red", "Color Green", "Color Blue"};
    static constexpr std::string_view percent_names[] = {"Color Hue", "Color Saturation", "Color Value"};
    const std::array<int, 3> channels = active_color_channels(), percents = active_color_percents();
    for (size_t i = 0; i < 3; ++i) {
        announce_fixed(channel_names[i], channels[i] * fixed_one);
        announce_int(channel_names[i], channels[i]);
        announce_int(percent_names[i], percents[i]);
    }
    announce_redraw("Current Color");
    announce_redraw("Fill Preview");
    announce_formatted("Current Color", active_color().rgb);
    announce_redraw("Background Color");
}

static void hand_out_colors()
{
    set_paint_color(current_color());
    set_paint_color2(background_color());
    refresh_two_color_gradation();
    store_color_in_ramp_point();
}

static void change_color(ColorSide side, uint32_t rgb)
{
    rgb &= 0xFFFFFF;
    color_of(side) = {rgb, rgb_to_hls(rgb)};
    hand_out_colors();
    show_colors();
}

static void record_color_command(ColorSide side)
{
    static constexpr TokenName names[] = {"background_color", "color"};
    record_command(names[int(side)], {color_of(side).rgb});
}

void set_color(ColorSide side, uint32_t rgb)
{
    change_color(side, rgb);
    record_color_command(side);
}

void set_active_color(uint32_t rgb) { set_color(active_colors.active, rgb); }

void set_active_hls(uint32_t hls)
{
    active_color() = {hls_to_rgb(hls) & 0xFFFFFF, hls};
    hand_out_colors();
    show_colors();
}

void finish_color_choice() { record_color_command(active_colors.active); }

void propagate_active_color() { change_color(active_colors.active, active_color().rgb); }

void activate_color(ColorSide side)
{
    active_colors.active = side;
    show_colors();
}

void swap_colors()
{
    std::swap(active_colors.current, active_colors.background);
    hand_out_colors();
    show_colors();
    record_color_command(ColorSide::current);
    record_color_command(ColorSide::background);
}

uint32_t varied_current_color()
{
    const uint32_t color = dab_params.paint_color;
    vary_dab_color();
    return std::exchange(dab_params.paint_color, color);
}

void set_printable_colors_only(bool on)
{
    announce_state("Printable Color Only", on);
}

}  // namespace canvora
