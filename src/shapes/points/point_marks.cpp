#include "shapes/points/point_marks.h"

#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "script/recorder/recording.h"
#include "selection/floating/selection_paths.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/points/point_geometry.h"

#include <utility>

namespace canvora {

SelectedPoints collect_selected_points()
{
    SelectedPoints found;
    if (!current_picture)
        return found;
    for_each_shape_in(*current_picture, [&](Shape& shape) {
        walk_shape(shape, [&](Shape& path) {
            for (size_t i = 0; i < path.points.size(); ++i) {
                if (path.points[i].flags & point_selected && found.count++ < found.first.size())
                    found.first[found.count - 1] = {&shape, &path, i};
            }
        });
    });
    return found;
}

std::optional<PathPlace> selected_path_end()
{
    const auto [count, first] = collect_selected_points();
    return count == 1 && is_open_end(*first[0].path, first[0].index) ? std::optional(first[0]) : std::nullopt;
}

std::optional<PathPlace> end_being_drawn()
{
    const std::optional<PathPlace> end = selected_path_end();
    return end && !(end->shape->flags & (object_hidden | object_locked)) ? end : std::nullopt;
}

bool has_point_marks(const Shape& shape, uint32_t marks)
{
    return std::ranges::any_of(shape.points, [&](const ControlPoint& point) { return point.flags & marks; }) ||
           std::ranges::any_of(list_items<Shape>(shape.sub_paths),
                               [&](const Shape& path) { return has_point_marks(path, marks); });
}

bool all_points_selected(const Shape& shape)
{
    return std::ranges::all_of(shape.points, [](const ControlPoint& point) { return point.flags & point_selected; }) &&
           std::ranges::all_of(list_items<Shape>(shape.sub_paths), all_points_selected);
}

void select_only_point(const PathPlace& place)
{
    clear_all_point_marks(*current_picture);
    place.point().flags |= point_selected | handles_shown;
    if (ControlPoint* previous = previous_point(*place.path, place.index))
        previous->flags |= handles_shown;
    update_shape_bounds(*current_picture, *place.shape);
}

// As a click does, a marked point selects its shape, or the whole closed group around it. Returns whether the group
// holds a marked point.
static bool select_marked_members(Group& group, bool is_closed, bool& changed)
{
    bool any = false;
    for (Cruiser& object : list_items<Cruiser>(group.objects)) {
        Group* inner = group_of(&object);
        const bool marked = inner ? select_marked_members(*inner, is_closed || !inner->open, changed)
                                  : shape_of(&object) && has_point_marks(*shape_of(&object));
        const bool selected = marked && !is_closed && !(inner && inner->open);
        changed |= std::exchange(object.selected, selected) != selected;
        any |= marked;
    }
    return any;
}

void select_marked_objects()
{
    bool changed = false;
    select_marked_members(*current_picture, false, changed);
    if (changed || current_picture->current_cruiser != find_selected_objects().first)
        make_first_selected_current();
}

void sync_object_selection()
{
    select_marked_objects();
    record_command("control_point_scan");
}

// The scan comes last, so that in a replay it meets the new marks and chooses the same current object.
void record_point_selection()
{
    select_marked_objects();
    record_full_selection_path();
    record_command("control_point_scan");
}

void select_points_of_selected_shapes(Picture& document)
{
    clear_all_point_marks(document);
    for_each_selected_object([&](Cruiser& object) {
        if (Shape* shape = shape_of(&object)) {
            select_all_points(*shape);
            update_shape_bounds(document, *shape);
        }
    });
}

}  // namespace canvora
