/*
 * Feathers an oval selection as large as a 4000 x 4000 document and gives the speed in megapixels
 * a second. open_picture makes the tile pool and the document that feather_oval works on;
 * close_picture gives both back.
 */
#include "bench.h"

#include "picture/document/picture.h"
#include "picture/tiles/tile_ring.h"
#include "platform/base/memory.h"
#include "selection/masks/mask_edits.h"
#include "selection/tools/rectangle_selection.h"

// Feather Select over a whole picture, with its undo step and the new marquee.

namespace canvora::bench {

static Owned<Picture> document;
static constexpr int side = 4000;

template <int amount>
static double feather_oval()
{
    // Selected anew and untimed, so that a run does not feather the mask the last one left.
    finish_oval_selection(whole_picture(*document), CombineMode::replace);
    mask_settings.feather = amount * fixed_one;
    // 16 million pixels: half a second gives 32.
    return side * side / seconds_of([] { run_feather_mask(false, true); }) / 1e6;
}

static bool open_picture()
{
    memory_budget = {20'000 * tile_bytes + 500'000, 0};
    if (!init_tile_pool(false))
        return false;
    document = new_document_picture(side, side, {});
    if (!document)
        return false;
    fill_all_tiles(*document, 0xFF808080);
    current_picture = document.get();
    return true;
}

static void close_picture()
{
    document.reset();
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

std::span<const Workload> mask_workloads()
{
    static constexpr Workload rows[] = {
        {"feather.r10", "Mpx/s", feather_oval<10>, open_picture, close_picture},
        {"feather.r50", "Mpx/s", feather_oval<50>, open_picture, close_picture},
    };
    return rows;
}

}  // namespace canvora::bench
