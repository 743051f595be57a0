#include "floaters/canvas/canvas_change.h"

#include "floaters/geometry/replacing.h"
#include "floaters/geometry/selected_floaters.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "selection/state/marquee.h"
#include "selection/state/selection_changes.h"
#include "shell/documents/document_frame.h"

#include <cmath>
#include <utility>

namespace canvora {

// Every plane is traded, also one that was added later without an undo step: all must have one size.
static void swap_canvases(Picture& document, Picture& other)
{
    keep_current_mask(document, [&] {
        std::swap(document.height, other.height);
        std::swap(document.width, other.width);
        std::swap(document.image, other.image);
        std::swap(document.work_plane, other.work_plane);
        std::swap(document.wet, other.wet);
        // The empty layer of a wet brush has no step of its own, and stays at either size.
        if (other.wet.plane.table && !document.wet.plane.table &&
            !new_tiled_buffer(document.wet.plane, document.width, document.height))
            show_message(no_memory_for_picture);
        document.masks.planes.swap(other.masks.planes);
        std::swap(document.selection, other.selection);
        std::swap(document.annotations, other.annotations);
        std::swap(document.view.scroll_origin, other.view.scroll_origin);
        if (document.current_cruiser)
            target_object(document, document.current_cruiser);
    });
    recount_mask_view(document);
    forget_marquee();
}

static Fixed moved(Fixed place, double scale, double distance)
{
    // Enlarging also enlarges what was rounded off by the reduction that it takes back.
    const double unit = scale > 1 ? 256 : 1;
    return fixed_add(0, std::llround((place * scale + distance * fixed_one) / unit) * int64_t(unit));
}

// `at_corner`: the last move brought the rulers' origin to the picture's corner, where it is if nobody ever moved it.
static void move_guides(Picture& document, const CanvasMove& move, bool& at_corner)
{
    for (Guide& guide : document.guides.vertical_guides)
        guide.position = moved(guide.position, move.scale, move.left);
    for (Guide& guide : document.guides.horizontal_guides)
        guide.position = moved(guide.position, move.scale, move.top);
    RulerRecord& rulers = document.rulers;
    const auto is_at_corner = [&] { return rulers.origin_x == 0 && rulers.origin_y == 0; };
    if (is_at_corner() && !at_corner)
        return;
    rulers.origin_x = moved(rulers.origin_x, move.scale, move.left);
    rulers.origin_y = moved(rulers.origin_y, move.scale, move.top);
    at_corner = is_at_corner();
}

void exchange_canvas(Picture& document, Owned<Picture> canvas, const CanvasMove& move, UndoRecord* record_or_null)
{
    const std::shared_ptr<Picture> other = std::move(canvas);
    auto exchange = [&document, other, next = move, origin_at_corner = false]() mutable {
        if (next.scale == 1) {          // the same part stays in sight
            const FixedPoint& origin = document.view.scroll_origin;
            other->view.scroll_origin = {moved(origin.x, 1, next.left), moved(origin.y, 1, next.top)};
        }
        swap_canvases(document, *other);
        move_guides(document, next, origin_at_corner);
        next = {1 / next.scale, -next.left / next.scale, -next.top / next.scale};
    };
    exchange();
    note_cruiser_exchange(record_or_null, document, std::move(exchange));
}

void show_new_canvas(Picture& document)
{
    if (document.window) {
        refresh_view_transform(document);
        update_document_scroll_bars(document);
    }
    finish_object_change(document);
}

static void replay_canvas_change(UndoRecord& record)
{
    Picture& document = *record.picture;
    const bool of_document = std::ranges::find(record.changes, &document, &UndoChange::object) != record.changes.end();
    target_object(document, nullptr);       // it may be among those that are replaced
    replay_object_changes(record);
    if (record.code == undo_resize)
        std::swap(document.resolution, record.saved_resolution);
    show_new_canvas(document);
    if (of_document)
        selection_restored(document, true);
    undo_redraw_rect = whole_picture(document);
}

void register_canvas_replays() { undo_replays[undo_canvas_size] = undo_replays[undo_resize] = replay_canvas_change; }

}  // namespace canvora
