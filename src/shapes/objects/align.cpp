#include "shapes/objects/align.h"

#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "platform/controls/look.h"
#include "script/recorder/playback.h"
#include "script/recorder/recording.h"
#include "script/tokens/command_registry.h"
#include "selection/outlines/frisket_geometry.h"
#include "shapes/paths/shape_changes.h"
#include "shell/commands/commands.h"

namespace canvora {

constexpr int align_step = 172;
constexpr int16_t align_dialog = 308, horizontal_label = 591, vertical_label = 592;

// A floater counts as far as it is seen, unless nothing of it shows.
static FixedRect extent_of(Cruiser& object)
{
    if (const Shape* shape = shape_of(&object))
        return shape->fixed_bounds;
    const Picture* floater = image_of(&object);
    Rect visible = floater ? rect_of_visible_pixels(*floater) : Rect{};
    if (mtb_empty_rect(visible))
        return to_fixed_rect(object.bounds);
    offset_rect(visible, object.bounds.left, object.bounds.top);
    return to_fixed_rect(visible);
}

static int64_t distance_to_align(Alignment how, int64_t reference_low, int64_t reference_high, int64_t low, int64_t high)
{
    switch (how) {
    case Alignment::left_or_top: return reference_low - low;
    case Alignment::centers: return (reference_low + reference_high - low - high) / 2;
    case Alignment::right_or_bottom: return reference_high - high;
    default: return 0;
    }
}

void align_selected_objects(Alignment horizontal, Alignment vertical)
{
    Picture& document = *current_picture;
    std::vector<std::pair<Cruiser*, FixedRect>> extents;
    FixedRect all;
    for_each_selected_object([&](Cruiser& object) {
        const FixedRect extent = extent_of(object);
        if (extent == FixedRect{})
            return;
        extents.emplace_back(&object, extent);
        fixed_rect_union_into(extent, all);
        if (const Shape* shape = shape_of(&object))
            fixed_rect_union_into(control_points_bounds(*shape), all);
    });
    const auto [min, max] = to_fixed_rect(round_outward(all));
    UndoRecord* record = begin_object_undo(document, align_step);
    for (const auto& [object, extent] : extents) {
        const int64_t dx = distance_to_align(horizontal, min.x, max.x, extent.min.x, extent.max.x);
        const int64_t dy = distance_to_align(vertical, min.y, max.y, extent.min.y, extent.max.y);
        if (Shape* shape = shape_of(object)) {
            note_shape_change(record, *shape);
            update_shape_bounds(document, *shape);
            offset_shape_points(*shape, {fixed_add(0, dx), fixed_add(0, dy)});
            update_shape_bounds(document, *shape);
        } else {
            redraw_floater(document, *object);
            note_cruiser_offset(record, *object, int(dx / fixed_one), int(dy / fixed_one));
            offset_floater(*object, int(dx / fixed_one), int(dy / fixed_one));
            redraw_floater(document, *object);
        }
    }
    finish_object_change(document);
    record_command("align", {horizontal, vertical});
}

enum { ok = 1, cancel = 2, first_horizontal = 3, first_vertical = 7, sample_item = 11 };

static Alignment chosen_alignment(Dialog* dialog, int first)
{
    int item = first;
    while (item < first + int(Alignment::none) && !dialog_item_value(dialog, item))
        ++item;
    return Alignment(item - first);
}

// Three boxes, as the choice would move them.
static void draw_sample(Dialog* dialog, int item)
{
    constexpr Rect reference = {10, 10, 90, 110};
    constexpr std::pair<Rect, uint32_t> boxes[] = {
        {{54, 62, 90, 110}, look::rule}, {{10, 10, 34, 44}, look::ink}, {{36, 44, 50, 62}, look::pale}};
    const Rect frame = dialog_item(dialog, item).rect;
    fill_rect(frame, look::field);
    for (auto [box, color] : boxes) {
        const auto dh = distance_to_align(chosen_alignment(dialog, first_horizontal), reference.left, reference.right, box.left,
                                          box.right);
        const auto dv = distance_to_align(chosen_alignment(dialog, first_vertical), reference.top, reference.bottom, box.top,
                                          box.bottom);
        offset_rect(box, frame.left + int(dh), frame.top + int(dv));
        fill_rect(box, color);
    }
}

static void run_align()
{
    static Alignment horizontal = Alignment::left_or_top, vertical = Alignment::none;
    Dialog* dialog = current_picture ? show_dialog(align_dialog) : nullptr;
    if (!dialog)
        return;
    const auto choose = [&](int item) {
        const int first = item < first_vertical ? first_horizontal : first_vertical;
        choose_dialog_radio(dialog, first, first + int(Alignment::none), item);
        invalidate_dialog_item(dialog, sample_item);
    };
    dialog_item(dialog, sample_item).draw = draw_sample;
    choose(first_horizontal + int(horizontal));
    choose(first_vertical + int(vertical));
    int item = 0;
    while ((item = next_dialog_hit()) > cancel) {
        if (item < sample_item)
            choose(item);
    }
    if (item == ok) {
        horizontal = chosen_alignment(dialog, first_horizontal);
        vertical = chosen_alignment(dialog, first_vertical);
    }
    mtb_dispose_dialog(dialog);
    if (item == ok)
        align_selected_objects(horizontal, vertical);
}

void register_align()
{
    static constexpr Command commands[] = {{"Align", [](const CommandArgs&) { run_align(); }}};
    static constexpr ScriptCommand script_commands[] = {
        {"align", needs_document, "h_just %d v_just %d",
         {{FieldType::word, {0, 3}, value_row(horizontal_label, 0, 3)},
          {FieldType::word, {0, 3}, value_row(vertical_label, 0, 3)}},
         [](const PlayedToken& token) {
             align_selected_objects(Alignment(token.number(0)), Alignment(token.number(1)));
             return true;
         }},
    };
    register_commands(commands);
    register_script_commands(script_commands);
}

}  // namespace canvora
