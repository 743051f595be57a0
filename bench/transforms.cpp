#include "bench.h"

#include "floaters/canvas/canvas_change.h"
#include "floaters/canvas/resize.h"
#include "floaters/geometry/distortion.h"
#include "floaters/geometry/flip.h"
#include "floaters/geometry/rotate.h"
#include "floaters/transforms/transform_math.h"
#include "floaters/transforms/transformed_floater.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/tiles/tile_ring.h"
#include "picture/undo/undo.h"
#include "platform/base/memory.h"

// What the user waits for after a handle is released or OK is pressed, with its undo step.
// Counted in pixels of the source.

namespace canvora::bench {

static Owned<Picture> document;
static constexpr int side = 4000;

template <class Work>
static double seconds_then_undo(Work&& work)
{
    const double seconds = seconds_of(work);
    perform_undo(true);
    return seconds;
}

template <class Work>
static double speed_of(Work&& work) { return side * side / seconds_then_undo(work) / 1e6; }

static bool turn_by_30()
{
    TransformSettings settings = transform_settings_of(*image_of(document->current_cruiser));
    compose_transform({.rotation = Fixed(30 * radians_per_degree * fixed_one)}, settings.transform);
    return update_transformed_floater(*document->current_cruiser, settings, rotate_drag_step);
}

static bool open_picture()
{
    memory_budget = {20'000 * tile_bytes + 500'000, 0};
    document = init_tile_pool(false) ? new_document_picture(side, side, {}) : nullptr;
    if (!document)
        return false;
    fill_all_tiles(*document, 0xFF808080);
    current_picture = document.get();
    register_canvas_replays();
    return true;
}

template <int floater_side>
static bool open_floater()
{
    Picture* floater = open_picture() ? new_image_floater(*document, 0, 0, floater_side, floater_side) : nullptr;
    if (!floater)
        return false;
    fill_all_tiles(*floater, 0x00406080);
    floater->look.floater_mask_on = true;
    target_object(*document, floater);
    return true;
}

static void close_picture()
{
    document.reset();
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

std::span<const Workload> transform_workloads()
{
    static constexpr Workload rows[] = {
        {"rotate.30", "Mpx/s", [] { return speed_of([] { commit_free_transform(*document->current_cruiser); }); },
         [] { return open_floater<side>() && start_free_transform() && turn_by_30(); }, close_picture},
        {"rotate.shear", "Mpx/s", [] { return speed_of([] { rotate_selection(30); }); }, open_floater<side>, close_picture},
        {"transform.release", "ms", [] { return seconds_then_undo(turn_by_30) * 1000; },
         [] { return open_floater<side / 2>() && start_free_transform(); }, close_picture},
        {"distort", "Mpx/s",
         [] { return speed_of([] { apply_distort({{{400, 200}, {3700, 0}, {4000, 4000}, {0, 3800}}}, false); }); },
         open_floater<side>, close_picture},
        {"scale.area", "Mpx/s", [] { return speed_of([] { resize_document(1500.0 / side, 72); }); }, open_picture, close_picture},
        {"flip.horizontal", "Mpx/s", [] { return speed_of(flip_image_horizontally); }, open_picture, close_picture},
    };
    return rows;
}

}  // namespace canvora::bench
