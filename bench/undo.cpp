#include "bench.h"

#include "picture/document/picture.h"
#include "picture/tiles/tile_ring.h"
#include "picture/undo/undo.h"
#include "platform/base/memory.h"

// What a stroke pays for being undone: a step is begun and the tiles that it touches are
// saved, into memory that an earlier step used.

namespace canvora::bench {

static Owned<Picture> picture;
static constexpr int side = 10'000, touched = 50;

static double save_touched_tiles()
{
    static constexpr int strokes = 20;
    double seconds = 0;
    for (int stroke = 0; stroke < strokes; ++stroke) {
        seconds += seconds_of([&] {
            UndoRecord* record = new_image_undo_record(*picture, false, 1);
            for (int i = 0; i < touched; ++i)
                save_tile_before_write(record, picture->image, (stroke + i) % 10, 20 + i / 10);
        });
    }
    return seconds * 1e3 / strokes;
}

static bool open_picture()
{
    memory_budget = {20'000 * tile_bytes + 500'000, 0};
    if (!init_tile_pool(false))
        return false;
    picture = new_document_picture(side, side, {});
    if (!picture)
        return false;
    for (int i = 0; i < 60; ++i)
        load_tile_to_fill(picture->image, i % 10, 20 + i / 10)->pixels[0] = i;
    return true;
}

static void close_picture()
{
    picture.reset();
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

std::span<const Workload> undo_workloads()
{
    static constexpr Workload rows[] = {{"undo.stroke", "ms", save_touched_tiles, open_picture, close_picture}};
    return rows;
}

}  // namespace canvora::bench
