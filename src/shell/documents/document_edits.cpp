#include "shell/documents/document_edits.h"

#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/document/wet_paint.h"
#include "picture/feature_hooks.h"
#include "picture/undo/undo.h"
#include "script/recorder/recording.h"
#include "shell/documents/document_window.h"

#include <utility>

namespace canvora {

constexpr int wet_paint_step = 64;      // the name of the undo step

bool fill_selection_with_paper(Picture& document, bool whole_rectangle, int step_name)
{
    const SelectionState& state = document.selection;
    const Rect rect = whole_rectangle ? state.target_rect : state.selection_bounds;
    set_target_rect(document, rect);
    UndoRecord* record = save_undo_rect_and_paths(document, &rect, step_name);      // Cut ends the selection
    keep_wet_layer_in_undo(record, rect);
    if (std::exchange(user_abort, false))
        return false;
    const uint32_t paper = document.paper_color < 0 ? 0xFFFFFF : uint32_t(document.paper_color);
    if (whole_rectangle)
        fill_picture_rect(document, rect, paper, false, false);
    else
        selection_hooks.fill_selected(document, rect, paper);
    remove_wet_paint(document, rect, whole_rectangle);
    invalidate_picture_rect(document, rect);
    return true;
}

bool clear_document_selection(Picture& document, int step_name)
{
    const RecordingPause pause;
    const Selection selection = query_selection(&document);
    if (!selection)
        return true;
    if (selection.floating)
        remove_selected_objects(document, step_name);
    else if (!fill_selection_with_paper(document, selection.unmasked, step_name))
        return false;
    deselect_all_floaters(document);
    selection_hooks.end(document);
    finish_object_change(document);
    return true;
}

void move_selected_object(Picture& document, Cruiser& object, int dh, int dv)
{
    redraw_floater(document, object);
    offset_floater(object, dh, dv);
    compute_group_bounds(document);
    redraw_floater(document, object);
    if (document.current_cruiser)
        set_target_rect(document, document.current_cruiser->bounds);
}

static void record_float_move_delta(int dh, int dv, bool same_step)
{
    constexpr TokenName name = "float_move_delta";
    ByteWriter body;
    write_i16(body, to_coordinate(dh));
    write_i16(body, to_coordinate(dv));
    record_token({name.code, uint16_t(name.sub_code | (same_step ? move_joins_last_step : 0)), body.bytes});
}

void move_selected_objects(Picture& document, int dh, int dv, bool same_step)
{
    UndoRecord* record = newest_undo_record(&document);
    same_step = same_step && record && document.history.redo.empty() &&
                (record->code == undo_object_edits || record->code == undo_object_added);
    if (!same_step)
        record = begin_object_undo(document, move_step);
    for_each_selected_object([&](Cruiser& object) {
        note_cruiser_offset(record, object, dh, dv);
        move_selected_object(document, object, dh, dv);
    });
    finish_object_change(document);
    record_float_move_delta(dh, dv, same_step);
}

static bool add_wet_layer(Picture& document, UndoRecord* record)
{
    if (!new_tiled_buffer(document.wet.plane, document.width, document.height)) {
        if (record)
            drop_undo_record(*record);
        show_message(no_memory_for_picture);
        return false;
    }
    if (record)
        record->wet_toggle = true;
    return true;
}

static DocumentWindow* window_of(const Picture& document)
{
    return is_document_window(document.window) ? static_cast<DocumentWindow*>(window_object_of(document.window)) : nullptr;
}

bool wet_paint_is_chosen(const Picture& document)
{
    const DocumentWindow* window = window_of(document);
    return window && window->wet_paint_chosen;
}

bool wet_layer_is_in_use(const Picture& document)
{
    return document.wet.plane.table && (document.wet.holds_paint || wet_paint_is_chosen(document));
}

void set_wet_paint(Picture& document, bool on, bool with_undo)
{
    WetLayer& wet = document.wet;
    if (on == (wet.plane.table != nullptr))
        return;
    UndoRecord* record = with_undo ? begin_undo(document, undo_wet_paint, wet_paint_step) : nullptr;
    if (record) {
        record->saved_wet_rect = wet.active_rect;
        record->saved_wet_paint = wet.holds_paint;
    }
    if (on) {
        if (!add_wet_layer(document, record))
            return;
    } else {
        if (wet.holds_paint)
            brush_hooks.dry(document, record);
        free_tiled_buffer(wet.plane);
    }
    wet.holds_paint = false;
    document.changed |= with_undo;
    if (DocumentWindow* window = window_of(document))
        window->wet_paint_chosen = with_undo;
    adjust_menus();
}

void give_back_wet_paint(Picture& document, bool on)
{
    set_wet_paint(document, on, false);
    if (DocumentWindow* window = window_of(document))
        window->wet_paint_chosen = true;
}

}  // namespace canvora
