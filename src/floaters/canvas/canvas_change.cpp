#include "floaters/canvas/canvas_change.h"

#include "floaters/geometry/replacing.h"
#include "floaters/geometry/selected_floaters.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "selection/state/marquee.h"
#include "selection/state/selection_changes.h"
#include "shell/documents/document_frame.h"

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

void exchange_canvas(Picture& document, Owned<Picture> canvas, UndoRecord* record_or_null)
{
    swap_canvases(document, *canvas);
    const std::shared_ptr<Picture> old = std::move(canvas);
    note_cruiser_exchange(record_or_null, document, [&document, old] { swap_canvases(document, *old); });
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
