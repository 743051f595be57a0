/*
 * Ties changes of shapes to undo, bounds and redrawing. A change runs in a fixed order:
 * note_shape_change saves the values, the caller edits, refresh_shape_bounds marks the old and new
 * areas, and one closing call settles the document. change_selected_shapes runs that whole order
 * for the selection, while transform_shape_points leaves redrawing to its caller.
 * register_shape_objects supplies the operations through which shapes are handled as plain
 * objects.
 */
#include "shapes/paths/shape_changes.h"

#include "foundation/basics/fixed_math.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"

#include <optional>

namespace canvora {

// Hiding and locking are no undo steps, so they stay as they are.
static void exchange_values(Shape& shape, Shape& saved)
{
    // A swap by way of `now`: afterwards `saved` holds what the shape had, so running it again
    // restores that, and one saved copy serves undo and redo.
    constexpr uint32_t staying = object_hidden | object_locked;
    Shape now;
    copy_shape_values(shape, now);
    copy_shape_values(saved, shape);
    copy_shape_values(now, saved);
    // The copy has just brought in the saved flags, so these two are put back from `now`.
    shape.flags = (shape.flags & ~staying) | (now.flags & staying);
}

void note_shape_change(UndoRecord* record_or_null, Shape& shape)
{
    if (!record_or_null)
        return;
    // Each path gets its own saved copy and entry. The entry refers to the path itself, so a path
    // must outlive the entries made for it.
    walk_shape(shape, [&](Shape& path) {
        // Copies of the function share this one saved shape, so a swap through one of them counts
        // for all.
        auto saved = std::make_shared<Shape>();
        copy_shape_values(path, *saved);
        note_cruiser_exchange(record_or_null, path, [&path, saved] { exchange_values(path, *saved); });
    });
}

void update_shape_bounds(Picture& document, const Shape& shape)
{
    if (!has_view(document))
        return;
    // Handles can lie far outside the curve, and the stroke can reach past the control points, so
    // the area joins both.
    Rect area = round_outward(control_points_bounds(shape));
    if (!mtb_empty_rect(shape.bounds))
        union_rect_into(shape.bounds, area);
    invalidate_picture_rect(document, area);
}

void refresh_shape_bounds(Picture& document, Shape& shape)
{
    // Must come before the bounds are computed: the points are new already, but `bounds` is still
    // the old area. If a shape moves from 10..20 to 40..50, this call covers 10..20, and the
    // second one the new bounds.
    update_shape_bounds(document, shape);
    const Rect before = shape.bounds;
    compute_shape_bounds(shape);
    if (shape.bounds != before)
        update_shape_bounds(document, shape);
}

void shape_changed(Picture& document, Shape& shape)
{
    refresh_shape_bounds(document, shape);
    settle_object_bounds(document);
}

Shape& add_shape(Picture& document, UndoRecord* record_or_null, Owned<Shape> shape)
{
    // Taken before the move below empties `shape`.
    Shape& added = *shape;
    added.selected = false;
    compute_shape_bounds(added);
    append_object(document, std::move(shape));
    note_cruiser_added(record_or_null, added);
    select_floater(document, added, false);
    update_shape_bounds(document, added);
    finish_object_change(document);
    return added;
}

// A document is of the kind image, as floaters are, but only a document has members.
void for_each_shape_in(Cruiser& object, const ShapeVisitor& visit)
{
    if (Shape* shape = shape_of(&object)) {
        visit(*shape);
    } else if (object.kind != ObjectKind::plugin_floater) {
        for_each_cruiser_in(static_cast<Group&>(object), [&](Cruiser& member) {
            if (Shape* inner = shape_of(&member))
                visit(*inner);
        });
    }
}

void for_each_selected_shape(const ShapeVisitor& visit)
{
    for_each_selected_object([&](Cruiser& object) { for_each_shape_in(object, visit); });
}

void change_selected_shapes(int step_name, const ShapeVisitor& change)
{
    // Empty until the first shape comes, so no undo step begins without one. A null record counts
    // as begun, so begin_undo is called once at most and the document is still finished at the
    // end.
    std::optional<UndoRecord*> record;
    for_each_selected_shape([&](Shape& shape) {
        if (!record)
            record = begin_undo(*current_picture, undo_settings, step_name);
        // The note has to come before the change, or undo would save the new values.
        note_shape_change(*record, shape);
        change(shape);
        refresh_shape_bounds(*current_picture, shape);
    });
    if (record)
        finish_object_change(*current_picture);
}

void transform_shape_points(Cruiser& object, const PointMapping& map, UndoRecord* record_or_null)
{
    for_each_shape_in(object, [&](Shape& shape) {
        note_shape_change(record_or_null, shape);
        for_each_shape_point(shape, map);
        compute_shape_bounds(shape);
    });
    // Last, since the group's shapes have only now got their new bounds.
    if (Group* group = group_of(&object))
        compute_group_bounds(*group);
}

void offset_shape_points(Shape& shape, FixedPoint offset)
{
    offset_shape(shape, offset);
    // offset_shape leaves `bounds` as it was, so it is computed here.
    compute_shape_bounds(shape);
}

void register_shape_objects()
{
    // The offset is split so that the parts add up exactly, also for odd and negative numbers: -5
    // gives -2 and -3. A way of 40000 pixels is beyond 16.16, but two steps of 20000 fit. `bounds`
    // stays with the caller.
    object_operations[int(ObjectKind::shape)] = {
        .dispose = [](Cruiser* object) { delete static_cast<Shape*>(object); },
        .copy = [](const Cruiser& object) -> Owned<Cruiser> { return copy_shape(static_cast<const Shape&>(object)); },
        .offset = [](Cruiser& object, int dh, int dv) {
            // In two halves: the way from one end of the coordinates to the other doesn't fit 16.16.
            for (const auto& [h, v] : {std::pair{dh / 2, dv / 2}, std::pair{dh - dh / 2, dv - dv / 2}})
                offset_shape(static_cast<Shape&>(object), {h * fixed_one, v * fixed_one});
        },
    };
}

}  // namespace canvora
