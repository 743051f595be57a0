/*
 * Moves the four edges of a canvas, that of the document or of the current floater, and trims
 * floaters to their visible pixels. change_canvas_size picks the target, takes the deltas from its
 * caller or the dialog, and goes through change_current_floaters or resize_document_canvas. Both
 * have with_new_edges build the complete new picture before they begin an undo step, so a failure
 * there leaves no step behind. A command is recorded only after success, and a played one comes
 * back through the same entry points.
 */
#include "floaters/canvas/canvas_size.h"

#include "fileio/movies/frame_stack.h"
#include "floaters/canvas/canvas_change.h"
#include "floaters/geometry/planes.h"
#include "floaters/geometry/replacing.h"
#include "floaters/geometry/selected_floaters.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "script/recorder/playback.h"
#include "script/recorder/played_places.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "selection/floating/floating.h"
#include "selection/outlines/frisket_geometry.h"
#include "selection/state/frisket_rendering.h"
#include "selection/state/selection_changes.h"
#include "shell/commands/commands.h"
#include "shell/documents/document_edits.h"

namespace canvora {

namespace {

constexpr int16_t canvas_size_dialog = 163, first_add_label = 255, first_cut_label = 403;
constexpr int canvas_is_wet = 330, canvas_title = 370, floater_title = 371;
constexpr int delete_step = 49, trim_step = 134, canvas_size_step = 135, delete_path_step = 251, crop_step = 265;

// Positive deltas move an edge outward, negative ones cut. One edge that grows makes it a canvas
// size change, as in {-5, 0, 0, 3}; four zeros count as a crop.
bool is_crop(const EdgeDeltas& deltas) { return std::max({deltas.top, deltas.left, deltas.bottom, deltas.right}) <= 0; }

// A picture with those edges moved, and all that counts from its top left. Null after a message.
Owned<Picture> with_new_edges(Picture& picture, const Rect& bounds, const EdgeDeltas& deltas, uint32_t fill)
{
    const int height = picture.height + deltas.top + deltas.bottom, width = picture.width + deltas.left + deltas.right;
    // A picture with a view starts at 0, 0. A floater keeps its old pixels where they lie on the
    // document: with its top at 50, 10 added lines put the new top at 40.
    const int top = has_view(picture) ? 0 : bounds.top - deltas.top, left = has_view(picture) ? 0 : bounds.left - deltas.left;
    const std::optional<Rect> new_bounds = checked_bounds(top, left, top + height, left + width);
    Owned<Picture> result = new_bounds ? new_successor(picture, *new_bounds) : nullptr;
    // Mask planes get unselected margins; the fill is for the other planes only.
    const auto copy_plane = [&](const Plane& from, const Plane& to) {
        return copy_plane_shifted(from, to, deltas.left, deltas.top, from.is_mask ? unselected : fill);
    };
    if (!result || !for_each_plane(picture, *result, copy_plane))
        return nullptr;
    const auto shift = [&](FixedPoint& point) {
        point = {fixed_add(point.x, int64_t(deltas.left) * fixed_one), fixed_add(point.y, int64_t(deltas.top) * fixed_one)};
    };
    map_picture_points(*result, shift);
    SelectionState& state = result->selection;
    state.selection_bounds = picture.selection.selection_bounds;
    // Both rectangles still count from the old top left, so they are moved first and clipped after
    // that: 10 to 50 with 20 cut from the left becomes -10 to 30, and then 0 to 30.
    for (Rect* rect : {&state.selection_bounds, &state.target_rect}) {
        offset_rect(*rect, deltas.left, deltas.top);
        mtb_intersect_rect(*rect, whole_picture(*result), *rect);
    }
    // A target that was cut away altogether can't stay the target; the flag is only ever cleared
    // here.
    state.object_target &= !mtb_empty_rect(state.target_rect);
    return result;
}

// Floaters

Owned<Picture> resize_floater_canvas(Picture& floater, const EdgeDeltas& deltas)
{
    // The color of the new margins is the current document's paper, while the top byte depends on
    // the floater.
    const uint32_t fill = clear_top_byte(floater) | (uint32_t(current_picture->paper_color) & color_bits);
    Owned<Picture> result = with_new_edges(floater, floater.bounds, deltas, fill);
    if (result)
        result->selection.feather_margin = feather_margin_in(whole_picture(*result), result->selection);
    return result;
}

// All 0 for a floater of which nothing shows.
EdgeDeltas clear_margins(const Picture& floater)
{
    const Rect content = rect_of_visible_pixels(floater);
    if (mtb_empty_rect(content))
        return {};
    // None is above 0, so a trim only cuts. Content from 10 to 70 in a floater 100 wide gives -10
    // on the left and -30 on the right, which leaves 60.
    return {-content.top, -content.left, content.bottom - floater.height, content.right - floater.width};
}

Owned<Picture> trim_floater_to_content(Picture& floater) { return resize_floater_canvas(floater, clear_margins(floater)); }

bool change_current_floaters(Picture& document, int step_name, const SuccessorMaker& make)
{
    const std::vector<Picture*> floaters = images_in(*document.current_cruiser);
    // For a group all images change or none: if one successor is missing, nothing has been
    // replaced yet.
    std::vector<Succession> changed = make_successors(floaters, make);
    if (changed.size() < floaters.size())
        return false;
    replace_floaters(document, std::move(changed), begin_undo(document, undo_canvas_size, step_name));
    finish_object_change(document);
    return true;
}

// The document

void drop_floaters_outside_canvas(Picture& document)
{
    // Collected first, so that the list isn't changed while the loop walks it.
    std::vector<Cruiser*> outside;
    for (Cruiser& object : list_items<Cruiser>(document.objects)) {
        if (!rects_intersect(object.bounds, whole_picture(document)))
            outside.push_back(&object);
    }
    // Without floaters to remove, no undo step is begun.
    UndoRecord* record = outside.empty() ? nullptr : begin_object_undo(document, delete_step);
    for (Cruiser* object : outside)
        note_cruiser_removed(record, *object);
}

void drop_friskets_outside_canvas(Picture& document)
{
    const auto is_outside = [&](const Frisket& frisket) {
        // Rounds 16.16 numbers to the nearest pixel: 0x18000, which is 1.5, gives 2. The 64-bit
        // parameter keeps the added half from overflowing.
        const auto rounded = [](int64_t value) { return (value + 0x8000) >> 16; };
        const auto [min, max] = frisket.bounds;
        return !rects_intersect(make_rect(rounded(min.y), rounded(min.x), rounded(max.y), rounded(max.x)),
                                whole_picture(document));
    };
    // Asked beforehand, so that the paths are saved for Undo only if one will go.
    if (std::ranges::none_of(document.selection.friskets, is_outside))
        return;
    save_undo_paths(document, delete_path_step);
    user_abort = false;
    document.selection.friskets.remove_if(is_outside);
}

bool resize_document_canvas(Picture& document, const EdgeDeltas& deltas)
{
    mtb_set_cursor(get_cursor(busy_cursor));
    Owned<Picture> canvas = with_new_edges(document, {}, deltas, uint32_t(document.paper_color) | unselected);
    if (!canvas)
        return false;
    UndoRecord* record = begin_undo(document, undo_canvas_size, is_crop(deltas) ? crop_step : canvas_size_step);
    exchange_canvas(document, std::move(canvas), {1, double(deltas.left), double(deltas.top)}, record);
    // Places of objects count from the document's top left, so they take the same shift as the
    // pixels: with 20 columns added on the left, a floater at 30 goes to 50. The search for
    // objects outside, further down, relies on these new places.
    for (Cruiser& object : list_items<Cruiser>(document.objects)) {
        note_cruiser_offset(record, object, deltas.left, deltas.top);
        offset_floater(object, deltas.left, deltas.top);
    }
    if (is_crop(deltas)) {
        drop_floaters_outside_canvas(document);
        // Noted before the drop: if the last outline goes, the selection still has to be rebuilt,
        // then from none.
        const bool had_outlines = !document.selection.friskets.empty();
        drop_friskets_outside_canvas(document);
        if (document.selection.pixel_selection)
            retrace_selection_marquee(nullptr);
        else if (had_outlines && document.selection.outline_selection)
            rebuild_selection_from_friskets();
        refresh_selection_controls();
    } else if (document.selection.outline_selection && !document.selection.friskets.empty()) {
        rebuild_selection_from_friskets();      // outlines may reach into the new margins
    }
    show_new_canvas(document);
    return true;
}

// Of cuts that would leave nothing, the larger one gives way.
void keep_one_line(int length, int& first, int& last)
{
    // With a length of 100, -70 and -50 would cut 120. The first is the larger cut and becomes -99
    // + 50 = -49, so one line is left. If the smaller cut alone exceeds the length, the other
    // turns into an addition: -300 and -200 become 101 and -200.
    if (-(first + last) < length)
        return;
    if (last > first)
        first = -(length - 1) - last;
    else
        last = -(length - 1) - first;
}

bool run_canvas_size_dialog(const Picture& document, const Cruiser* object_or_null, EdgeDeltas& deltas)
{
    enum { ok = 1, cancel = 2, width_text = 3, height_text = 4, top_field = 5, left_field, bottom_field, right_field };
    Dialog* dialog = show_dialog(canvas_size_dialog);
    if (!dialog)
        return false;
    const Rect size = object_or_null ? object_or_null->bounds : whole_picture(document);
    mtb_set_window_title(dialog, mtb_get_indexed_string(general_strings, object_or_null ? floater_title : canvas_title));
    set_item_text_int(dialog, width_text, rect_width(size));
    set_item_text_int(dialog, height_text, rect_height(size));
    for (int field = top_field; field <= right_field; ++field)
        set_item_text_int(dialog, field, 0);
    select_dialog_text(dialog, top_field);
    const auto read = [&](int field, int& delta) { return get_item_long(dialog, field, delta, -32767, 32767); };
    int item = 0;
    // Hits on the fields keep the dialog open, and so does OK until all four numbers can be read.
    // Cancel leaves without reading them.
    do
        item = next_dialog_hit();
    while (item > cancel || (item == ok && !(read(top_field, deltas.top) && read(left_field, deltas.left) &&
                                             read(bottom_field, deltas.bottom) && read(right_field, deltas.right))));
    mtb_dispose_dialog(dialog);
    // The size shown is that of one image only in this case; the images of a group have sizes of
    // their own, which its bounds don't tell.
    if (object_or_null && object_or_null->kind == ObjectKind::image) {
        keep_one_line(rect_height(size), deltas.top, deltas.bottom);
        keep_one_line(rect_width(size), deltas.left, deltas.right);
    }
    return item == ok;
}

template <int sign>
bool play_edges(const PlayedToken& token)
{
    // The fields come as top, left, bottom, right, but played_way takes a point, so each corner
    // goes through as a pair of across and down. For a crop, cut_top 5 and cut_left 8 become the
    // way (-8, -5).
    const auto scaled = [&](size_t across, size_t down) {
        const FixedPoint way = {sign * token.number(across) * fixed_one, sign * token.number(down) * fixed_one};
        return played_way(token.playback, way);
    };
    const FixedPoint top_left = scaled(1, 0), bottom_right = scaled(3, 2);
    const EdgeDeltas deltas = {round_fixed(top_left.y), round_fixed(top_left.x), round_fixed(bottom_right.y),
                               round_fixed(bottom_right.x)};
    return change_canvas_size(&deltas);
}

constexpr ScriptField edge_field(int label, double least)
{
    return {FieldType::word, {least, 32767}, value_row(int16_t(label), least, 32767)};
}

}  // namespace

bool change_canvas_size(const EdgeDeltas* deltas_or_null)
{
    if (!current_picture)
        return false;
    Picture& document = *current_picture;
    const Cruiser* object = query_selection(&document).floating ? document.current_cruiser : nullptr;
    // Shapes and movies are passed over without an error: the result is true, but nothing changes
    // and nothing is recorded.
    if (object ? object->kind == ObjectKind::shape : is_movie(document))
        return true;
    // Resizing a floater leaves the document's own planes alone, so wet paint is in the way only
    // without one.
    if (!object && wet_layer_is_in_use(document)) {
        show_message(canvas_is_wet);
        return false;
    }
    EdgeDeltas deltas = deltas_or_null ? *deltas_or_null : EdgeDeltas{};
    if (!deltas_or_null && !run_canvas_size_dialog(document, object, deltas))
        return false;
    const auto resize = [&](Picture& floater) { return resize_floater_canvas(floater, deltas); };
    if (!(object ? change_current_floaters(document, is_crop(deltas) ? crop_step : canvas_size_step, resize)
                 : resize_document_canvas(document, deltas)))
        return false;
    // Crop amounts are recorded as positive numbers, as its fields demand, and play_edges<-1>
    // turns them back: {-5, -8, 0, 0} is recorded as 5 8 0 0. Deltas from the dialog are already
    // adjusted by keep_one_line here.
    if (is_crop(deltas))
        record_command("crop", {-deltas.top, -deltas.left, -deltas.bottom, -deltas.right});
    else
        record_command("canvas_size", {deltas.top, deltas.left, deltas.bottom, deltas.right});
    return true;
}

bool trim_floater()
{
    if (!query_selection(current_picture).floating || !current_picture->current_cruiser ||
        current_picture->current_cruiser->kind == ObjectKind::shape)
        return true;
    if (!change_current_floaters(*current_picture, trim_step, trim_floater_to_content))
        return false;
    // No numbers are recorded, so playback measures the visible pixels anew.
    record_command("trim");
    return true;
}

void register_canvas_size()
{
    static constexpr Command commands[] = {
        {"Canvas Size", [](const CommandArgs&) { change_canvas_size(nullptr); }},
        {"Expand Floater", [](const CommandArgs&) {
             // Without this test, the command would resize the document when no floater is
             // selected.
             if (query_selection(current_picture).floating)
                 change_canvas_size(nullptr);
         }},
        {"Trim Floater", [](const CommandArgs&) { trim_floater(); }},
    };
    // The order of the fields is fixed by the indexes that play_edges reads. Only canvas_size
    // takes negative numbers, since it also stands for changes that cut some edges and extend
    // others.
    static constexpr ScriptCommand script_commands[] = {
        {"crop", needs_document, "cut_top %d cut_left %d cut_bottom %d cut_right %d",
         {edge_field(first_cut_label, 0), edge_field(first_cut_label + 1, 0), edge_field(first_cut_label + 2, 0),
          edge_field(first_cut_label + 3, 0)}, play_edges<-1>},
        {"canvas_size", needs_document, "add_top %d add_left %d add_bottom %d add_right %d",
         {edge_field(first_add_label, -32767), edge_field(first_add_label + 1, -32767), edge_field(first_add_label + 2, -32767),
          edge_field(first_add_label + 3, -32767)}, play_edges<1>},
        {"trim", needs_document, "", {}, [](const PlayedToken&) { return trim_floater(); }},
    };
    register_commands(commands);
    register_script_commands(script_commands);
    register_canvas_replays();
}

}  // namespace canvora
