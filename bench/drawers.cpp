/*
 * Starts the program offscreen, fills the brush drawer with 500 entries and times how long it
 * takes to open and paint. The answer is the mean of 20 openings; closing again is not timed.
 */
#include "bench.h"

#include "app/start_up.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/drawers/drawer.h"

#include <cstdlib>

// From the click on a drawer's handle until all of it is drawn.

namespace canvora::bench {

static bool start_with_500_brushes()
{
    // Qt reads this when the program starts, so it has to be set before.
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    if (!start_program())
        return false;
    DrawerKind kind = *find_drawer_kind("Brush");
    kind.list = [] { return std::vector<LibraryEntry>(500, {"A brush with a long name", new_pic(60, 60)}); };
    register_drawer_kind(kind);
    refresh_library_drawer(find_library_drawer("Brush"));
    repaint_palettes();
    // With the palette hidden or the list not taken over, the runs would time something else.
    return find_palette(brushes_palette)->window->visible && find_library_drawer("Brush")->items.size() == 500;
}

static double open_and_draw()
{
    constexpr int times = 20;
    PaletteRecord& palette = *find_palette(brushes_palette);
    double seconds = 0;
    for (int i = 0; i < times; ++i) {
        seconds += seconds_of([&] {
            open_drawer(palette, true);
            repaint_palettes();
        });
        close_drawer(palette, true);
    }
    return seconds * 1000 / times;
}

static constexpr Workload workloads[] = {{"palette.drawer", "ms", open_and_draw, start_with_500_brushes}};

std::span<const Workload> drawer_workloads() { return workloads; }

}  // namespace canvora::bench
