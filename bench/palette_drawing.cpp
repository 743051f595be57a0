/*
 * Measures how long a palette takes to redraw and to follow a change of hue, in milliseconds
 * averaged over 100 repetitions. start_with_palettes starts the program off screen and fails if
 * the palette is missing, since redraw uses it without asking again.
 */
#include "bench.h"

#include "app/start_up.h"
#include "color/active_colors.h"
#include "palettes/controls/control_drawing.h"
#include "platform/windows/windows.h"

#include <cstdlib>

// What the marker waits for while a color is chosen, with the palettes of the first start.

namespace canvora::bench {

static bool start_with_palettes()
{
    // Has to be set before the program starts, because Qt reads it when the application is made.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    if (!start_program() || !find_palette(art_materials_palette))
        return false;
    repaint_palettes();
    return true;
}

constexpr int times = 100;

static double redraw()
{
    PaletteRecord& palette = *find_palette(art_materials_palette);
    const double seconds = seconds_of([&] {
        for (int i = 0; i < times; ++i)
            draw_control(palette, palette.window->port_rect);
    });
    return seconds * 1000 / times;
}

static double hue_drag()
{
    const double seconds = seconds_of([] {
        for (uint32_t hue = 0; hue < times; ++hue) {
            // The hue fills the top byte, from 0 to 99, and the rest stays the same.
            set_active_hls(hue << 24 | 0xC08000);
            repaint_palettes();
        }
    });
    return seconds * 1000 / times;
}

static constexpr Workload workloads[] = {
    {"palette.redraw", "ms", redraw, start_with_palettes},
    {"palette.hue_drag", "ms", hue_drag, start_with_palettes},
};

std::span<const Workload> palette_drawing_workloads() { return workloads; }

}  // namespace canvora::bench
