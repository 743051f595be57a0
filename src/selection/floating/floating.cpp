#include "selection/floating/floating.h"

#include "foundation/dialogs/messages.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/document/wet_paint.h"
#include "picture/pixels/color_math.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "script/recorder/recording.h"
#include "selection/outlines/frisket_geometry.h"
#include "selection/outlines/frisket_tree.h"
#include "selection/state/frisket_rendering.h"
#include "selection/state/selection_changes.h"
#include "shapes/paths/point_paths.h"
#include "shell/preferences/preferences.h"

#include <utility>

namespace canvora {

constexpr int float_step = 31, delete_floater_step = 33, delete_step = 49, duplicate_step = 96;    // names of undo steps
constexpr int floater_name_format = 239;

void name_new_floater(Picture& floater)
{
    const int number = current_picture ? ++current_picture->counters.floaters : 1;
    const std::string format = mtb_get_indexed_string(general_strings, floater_name_format);
    set_floater_name(floater, fill_format(format, {std::to_string(number)}));
}

// Float

// 0 unless all active outlines have the same one.
static Fixed shared_feather(FrisketList& friskets)
{
    Fixed smallest = INT32_MAX, largest = 0;
    for_each_outline(friskets, [&](Frisket& frisket) {
        if (frisket.flags & frisket_active) {
            smallest = std::min(smallest, frisket.feather);
            largest = std::max(largest, frisket.feather);
        }
    });
    return smallest == largest ? largest : 0;
}

Rect outline_float_rect(const Picture& document)
{
    const SelectionState& state = document.selection;
    Rect rect = state.selection_bounds;
    if (const FixedRect outlines = union_frisket_bounds(state.friskets); outlines != FixedRect{}) {
        const int64_t margin = std::max(general_prefs.floater_margin, state.feather);
        const Rect grown = make_rect((outlines.min.y - margin) >> 16, (outlines.min.x - margin) >> 16,
                                     (outlines.max.y + margin + 0xFFFF) >> 16, (outlines.max.x + margin + 0xFFFF) >> 16);
        mtb_union_rect(rect, grown, rect);
    }
    return rect;
}

Fixed feather_margin_in(const Rect& rect, const SelectionState& state)
{
    int64_t margin = 1000 * fixed_one;
    if (const FixedRect outlines = union_frisket_bounds(state.friskets); outlines != FixedRect{}) {
        const auto edge = [](int64_t pixels) { return pixels * fixed_one; };
        margin = std::min({margin, outlines.min.x - edge(rect.left), outlines.min.y - edge(rect.top),
                           edge(rect.right) - outlines.max.x, edge(rect.bottom) - outlines.max.y});
    }
    return Fixed(std::max<int64_t>(margin, state.feather));
}

void give_outlines(Picture& floater, Picture& document)
{
    SelectionState &from = document.selection, &to = floater.selection;
    const int dx = -floater.bounds.left, dy = -floater.bounds.top;
    to.feather = from.pixel_selection ? 0 : shared_feather(from.friskets);
    to.feather_on = to.feather != 0;
    to.feather_margin = feather_margin_in(floater.bounds, from);
    to.pixel_selection = from.pixel_selection;
    to.selection_bounds = from.selection_bounds;
    offset_rect(to.selection_bounds, dx, dy);
    to.friskets = copy_active_frisket_list(from.friskets);
    deselect_all_paths(to.friskets);
    offset_active_friskets(to.friskets, {dx * fixed_one, dy * fixed_one});
}

// Null when there is no room.
static Owned<Picture> copy_to_floater(Picture& document, const Rect& rect, bool plain)
{
    Owned<Picture> floater = copy_with_wet_paint(document, rect);
    if (!floater)
        return nullptr;
    floater->look.method = document.look.method;
    if (plain) {
        select_whole_picture_if_none(document, floater.get());      // also makes it opaque
        floater->selection.feather_margin = document.selection.feather;
    } else {
        give_outlines(*floater, document);
    }
    floater->look.floater_mask_on = true;
    return floater;
}

// The top bytes stay: they are the selection, which nothing else would tell of a change.
static void leave_paper(Picture& document, const Rect& rect, bool plain)
{
    set_noise_place({});        // soft edges must come out the same in a replay
    if (plain)
        fill_picture_rect(document, rect, uint32_t(document.paper_color), false, true);
    else
        fill_selected_pixels(document, rect, uint32_t(document.paper_color), false, true);
    user_abort = false;
}

static bool lift_selection(Picture& document, const Rect& rect, bool plain, bool copy)
{
    const RecordingPause pause;
    Owned<Picture> owned = copy_to_floater(document, rect, plain);
    UndoRecord* record = owned ? begin_undo(document, copy ? undo_object_added : undo_float, float_step) : nullptr;
    if (record && !copy) {
        save_rect_tiles_to_undo(record, rect);
        keep_wet_layer_in_undo(record, rect);
    }
    if (std::exchange(user_abort, false)) {
        if (record)
            drop_undo_record(*record);
        return false;
    }
    if (!record) {
        report_no_room_for_undo();
        return false;
    }
    keep_selection_in_undo(record);
    if (!copy) {
        leave_paper(document, rect, plain);
        remove_wet_paint(document, rect, plain);
    }
    if (!plain)
        ensure_selection_tool();
    Picture& floater = *owned;
    name_new_floater(floater);
    clear_selected_flags(document);
    floater.selected = true;
    append_object(document, std::move(owned));
    note_cruiser_added(record, floater);
    redraw_floater(document, floater);
    finish_object_change(document);
    return true;
}

bool float_selection_area(Picture& document, bool rectangular, bool copy)
{
    const bool plain = rectangular && frisket_draw_mode_value(&document) == MaskMode::off;
    Rect rect = plain ? document.selection.target_rect : outline_float_rect(document);
    if (!mtb_intersect_rect(rect, whole_picture(document), rect) || !lift_selection(document, rect, plain, copy))
        return false;
    record_command("float_selection", {rectangular, copy, rect.top, rect.left, rect.bottom, rect.right});
    return true;
}

// Duplicate and delete

Cruiser* duplicate_selected_object(Picture& document, Cruiser& object, UndoRecord* record_or_null)
{
    Cruiser* copy = duplicate_cruiser(object).release();
    if (!copy)
        return nullptr;
    list_insert_after(object, *copy);
    note_cruiser_added(record_or_null, *copy);
    copy->selected = true;
    object.selected = false;
    clear_points_of(document, object);
    if (document.current_cruiser == &object)
        target_object(document, copy);
    redraw_floater(document, *copy);
    return copy;
}

bool duplicate_selected_objects()
{
    Picture& document = *current_picture;
    mtb_set_cursor(get_cursor(busy_cursor));
    UndoRecord* record = begin_object_undo(document, duplicate_step);
    bool complete = true;
    for_each_selected_object([&](Cruiser& object) {
        complete = complete && duplicate_selected_object(document, object, record);
    });
    if (!complete) {
        if (!std::exchange(user_abort, false))
            show_message(not_enough_memory);
        if (record) {
            perform_undo(true);
            return false;
        }
    }
    finish_object_change(document);
    if (complete)
        record_command("floating_duplicate_selection");
    return complete;
}

void delete_floater(Picture& document, Cruiser& object)
{
    remove_floater(document, object, begin_undo(document, undo_object_removed, delete_floater_step));
    finish_object_change(document);
    record_command("delete_floating_selection");
}

void delete_floating_selection()
{
    remove_selected_objects(*current_picture, delete_step);
    record_command("delete_floating_selection");
}

// Whole floaters

void fill_floater_color(Picture& document, uint32_t color)
{
    if (Picture* floater = image_of(document.current_cruiser))
        fill_picture_rect(*floater, whole_picture(*floater), color, false, false);
}

void make_floater_opaque(Picture& document)
{
    Picture* floater = image_of(document.current_cruiser);
    const uint32_t opaque = floater ? clear_top_byte(*floater) ^ 0xFF000000 : 0;
    for (int y = 0; floater && y < floater->height; ++y) {
        change_row(floater->image, y, 0, floater->width, [&](uint32_t* pixels, int, int count) {
            for (int i = 0; i < count; ++i)
                pixels[i] = (pixels[i] & 0xFFFFFF) | opaque;
        });
    }
}

}  // namespace canvora
