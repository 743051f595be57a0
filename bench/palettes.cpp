/*
 * Starts the whole program in a temporary home and times both that start and the work of its
 * palettes. start_whole_program and end_whole_program are the prepare and finish of the palette
 * workloads, and other benches use them too; home links the two, so a start needs its end.
 * start_anew instead forks a child that starts the program itself and sends the time back through
 * a pipe.
 */
#include "bench.h"

#include "app/start_up.h"
#include "brush/settings/brush_controls.h"
#include "color/active_colors.h"
#include "foundation/files/program_files.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/construction.h"
#include "palettes/kit/layouts.h"
#include "platform/windows/events.h"
#include "platform/windows/windows.h"
#include "shell/events/event_loop.h"

#include <cstdlib>
#include <filesystem>
#include <sys/wait.h>
#include <unistd.h>

// What an artist waits for at the palettes, as they stand at the first start.

namespace canvora::bench {

static std::string home;

// The user's own preferences and sessions are left alone.
bool start_whole_program()
{
    // mkdtemp replaces the six X in place, so home then holds the real name.
    home = (std::filesystem::temp_directory_path() / "canvora-bench-XXXXXX").string();
    if (!mkdtemp(home.data()))
        return false;
    // Set before start_program, so that the program looks for its folders under home from the
    // beginning.
    for (const char* name : {"XDG_DATA_HOME", "XDG_CACHE_HOME", "XDG_CONFIG_HOME"})
        setenv(name, home.c_str(), true);
    setenv("QT_QPA_PLATFORM", "offscreen", true);
    return start_program();
}

void end_whole_program() { std::filesystem::remove_all(home); }

// From the first line of the program until all its windows are on the screen, in a new process each time.
static double start_anew()
{
    int ends[2];
    if (pipe(ends) != 0)
        return 0;
    double milliseconds = 0;
    if (fork() == 0) {
        milliseconds = 1000 * seconds_of([] {
            start_whole_program();
            Event event;
            // Goes on until no event is left, and paints the windows that ask for it.
            while (mtb_get_next_event(every_event, event)) {
                if (event.kind == update_event)
                    repaint_window_object(event.window);
            }
            present_screen();
        });
        const bool told = write(ends[1], &milliseconds, sizeof milliseconds) > 0;
        end_whole_program();
        _exit(told ? 0 : 1);
    }
    // With this end still open here, read would wait forever if the child died without writing.
    close(ends[1]);
    if (read(ends[0], &milliseconds, sizeof milliseconds) <= 0)
        milliseconds = 0;
    close(ends[0]);
    wait(nullptr);
    return milliseconds;
}

static double milliseconds_each(int times, auto work)
{
    // Paints what is still waiting, so that it does not count for the first step.
    repaint_palettes();
    return 1000.0 / times * seconds_of([&] {
        for (int i = 0; i < times; ++i)
            work(i);
    });
}

static double redraw()
{
    PaletteRecord& colors = *find_palette(art_materials_palette);
    return milliseconds_each(50, [&](int) { draw_control(colors, colors.window->port_rect); });
}

static double hue_drag()
{
    return milliseconds_each(50, [](int step) {
        // The top byte goes from 0 to 245 in steps of 5, so it does not overflow.
        set_active_hls(uint32_t(5 * step) << 24 | 0xFF8000);
        repaint_palettes();
    });
}

static double announce() { return milliseconds_each(1000, [](int) { push_brush_to_controls(); }); }

static double start()
{
    // The palettes from the start or from the last run go first, so that building begins with
    // none.
    while (!palette_ring.empty())
        dispose_palette(*palette_ring.back());
    return milliseconds_each(1, [](int) {
        build_all_palettes(app_res_file, {});
        repaint_palettes();
    });
}

// program.start has no prepare, because a program already running would be copied into the child
// that start_anew forks.
static constexpr Workload workloads[] = {
    {"program.start", "ms", start_anew},
    {"palette.redraw", "ms", redraw, start_whole_program, end_whole_program},
    {"palette.hue_drag", "ms", hue_drag, start_whole_program, end_whole_program},
    {"palette.announce", "ms", announce, start_whole_program, end_whole_program},
    {"palette.start", "ms", start, start_whole_program, end_whole_program},
};

std::span<const Workload> palette_workloads() { return workloads; }

}  // namespace canvora::bench
