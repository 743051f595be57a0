#include "bench.h"

#include "palettes/controls/control_drawing.h"
#include "palettes/controls/list_rows.h"
#include "palettes/kit/palette.h"
#include "palettes/scripts/script_list.h"
#include "palettes/scripts/script_outline.h"
#include "script/recorder/recording.h"
#include "shell/commands/commands.h"

// The script list with the session of a long day: 200,000 tokens, most of them in strokes.

namespace canvora::bench {

static int script = -1;

static bool start_with_long_script()
{
    constexpr int strokes = 25'000, blocks_in_stroke = 5;
    if (!start_whole_program())
        return false;
    std::unique_ptr<Recording> recording = create_recording_stream(SessionKind::script);
    if (!recording)
        return false;
    const std::vector<uint8_t> points(120);     // about the size of a block of 20; they are never read
    for (int i = 0; i < strokes; ++i) {
        put_command(*recording, "color", {i});
        put_command(*recording, "stroke_start");
        for (int block = 0; block < blocks_in_stroke; ++block)
            put_token(*recording, {point_block.code, 0, points});
        put_command(*recording, "stroke_end");
    }
    script = store_recorded_session(std::move(recording), "A long day");
    show_script_in_list(script);
    repaint_palettes();
    return shown_script.rows.size() == 2 * strokes;
}

static double open_and_draw()
{
    close_script_in_list();
    return 1000 * seconds_of([] {
        show_script_in_list(script);
        repaint_palettes();
    });
}

static double scroll_at_end()
{
    constexpr int times = 50;
    const PaletteRecord& palette = *find_palette(objects_palette);
    scroll_shown_list(palette, int(shown_script.rows.size()));
    repaint_palettes();
    return 1000.0 / times * seconds_of([&] {
        for (int i = 0; i < times; ++i) {
            scroll_shown_list(palette, i % 2 ? 1 : -1);
            repaint_palettes();
        }
    });
}

static double select_all()
{
    run_command_by_name("Deselect Script List Item");
    return 1000 * seconds_of([] {
        run_command_by_name("Select All Script List Items");
        repaint_palettes();
    });
}

static constexpr Workload workloads[] = {
    {"script_list.open", "ms", open_and_draw, start_with_long_script, end_whole_program},
    {"script_list.scroll", "ms", scroll_at_end, start_with_long_script, end_whole_program},
    {"script_list.select_all", "ms", select_all, start_with_long_script, end_whole_program},
};

std::span<const Workload> script_list_workloads() { return workloads; }

}  // namespace canvora::bench
