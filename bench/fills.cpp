#include "bench.h"

#include "picture/document/picture.h"
#include "picture/tiles/tile_ring.h"
#include "picture/undo/undo.h"
#include "platform/base/memory.h"
#include "selection/fills/fill_command.h"
#include "selection/fills/paint_bucket.h"
#include "selection/state/selection_changes.h"
#include "selection/tools/rectangle_selection.h"
#include "selection/wand/magic_wand.h"

// The pause after Fill and after a click of the bucket or the wand, on a picture of one color,
// with undo and the settings that the program starts with.

namespace canvora::bench {

static Owned<Picture> picture;
static constexpr int side = 4000;
static const int usual_undo_levels = undo_levels;

static bool open_picture()
{
    memory_budget = {20'000 * tile_bytes + 500'000, 0};
    if (!init_tile_pool(false) || !(picture = new_document_picture(side, side, {})))
        return false;
    fill_all_tiles(*picture, 0xFFFFFFFF);
    set_undo_levels(1);                 // each step takes the memory of the one before
    current_picture = picture.get();
    return true;
}

static bool open_with_oval() { return open_picture() && finish_oval_selection(whole_picture(*picture), CombineMode::replace); }

static void close_picture()
{
    reset_magic_wand();
    current_picture = nullptr;
    set_undo_levels(usual_undo_levels);
    picture.reset();
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

template <class Work> static double megapixels_a_second(Work&& work) { return side * 1e-6 * side / seconds_of(work); }

static double fill_oval() { return megapixels_a_second([] { run_fill_dialog(false); }); }

static double pour_bucket()
{
    return megapixels_a_second([] { fill_from_point({picture.get()}, {side / 2, side / 2}, whole_picture(*picture), true); });
}

static double click_wand()
{
    WandClick click;
    click.point = {side / 2, side / 2};
    add_color_to_cube(click.colors, 0xFFFFFF);
    reset_magic_wand();                 // each click is a step of its own
    clear_pixel_selection();
    return megapixels_a_second([&] { take_wand_click(click, {}); });
}

std::span<const Workload> fill_workloads()
{
    static constexpr Workload rows[] = {
        {"fill.flat", "Mpx/s", fill_oval, open_with_oval, close_picture},
        {"bucket.flat", "Mpx/s", pour_bucket, open_picture, close_picture},
        {"wand.flat", "Mpx/s", click_wand, open_picture, close_picture},
    };
    return rows;
}

}  // namespace canvora::bench
