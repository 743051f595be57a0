#include "shapes/points/pen_tool.h"

#include "picture/document/object_list.h"
#include "picture/undo/undo.h"
#include "platform/windows/cursors.h"
#include "platform/windows/events.h"
#include "script/recorder/recording.h"
#include "selection/state/selection_changes.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/points/point_drag.h"
#include "shapes/points/point_geometry.h"
#include "shapes/points/point_hits.h"
#include "shapes/points/point_scripts.h"

namespace canvora {

namespace {

constexpr int new_path_step = 189, pen_point_step = 190;
constexpr uint32_t both_marks = point_selected | handles_shown;

std::optional<PathPlace> path_end_at(FixedPoint point)
{
    const std::optional<PointHit> hit = hit_point_or_handle(point);
    return hit && hit->part == PointPart::anchor && is_open_end(*hit->path, hit->index) ? hit : std::nullopt;
}

// The end at which a press goes on. A press on the other end of the path being drawn is to close it.
std::optional<PathPlace> end_to_continue(FixedPoint press)
{
    const std::optional<PathPlace> drawn = end_being_drawn(), pressed = path_end_at(press);
    return pressed && !(drawn && drawn->path == pressed->path) ? pressed : drawn;
}

PathPlace begin_new_path()
{
    Picture& document = *current_picture;
    Owned<Shape> owned = new_shape(document, ShapeType::path, shape_open);
    Shape& shape = *owned;
    paint_as_new_path(shape);
    append_object(document, std::move(owned));
    note_cruiser_added(begin_object_undo(document, new_path_step), shape);
    return {&shape, &shape};
}

// What a press does to the path, and what dragging from there to a point adds.

void close_at_first_anchor(Shape& path)
{
    ControlPoint &first = path.points.front(), &last = path.points.back();
    first.flags |= both_marks;
    last.flags |= handles_shown;
    last.control2 = mirrored(first.control1, first.anchor);
    set_segment(last, true);
    set_shape_flag(path, shape_open, false);
    paint_as_closed_path(path);
}

void turn_first_anchor(Shape& path, FixedPoint to)
{
    ControlPoint& first = path.points.front();
    if (!(first.flags & corner_point))
        path.points.back().control2 = mirrored(to, first.anchor);
    first.control1 = turned_handle(first.control1, first.anchor, offset_between(first.anchor, to));
}

void make_last_anchor_corner(Shape& path)
{
    ControlPoint& last = path.points.back();
    last.flags |= both_marks;
    if (path.points.size() > 1) {
        last.flags |= corner_point;
        last.control1 = last.anchor;
    }
}

void aim_last_anchor(Shape& path, FixedPoint to)
{
    if (path.points.size() > 1)
        path.points.back().control1 = to;
}

void add_anchor(Shape& path, FixedPoint at)
{
    if (!path.points.empty()) {
        ControlPoint& previous = path.points.back();
        set_segment(previous, true);
        previous.flags |= handles_shown;
        previous.control2 = at;
    }
    path.points.push_back({both_marks, at, at, at});
}

void pull_new_handles(Shape& path, FixedPoint to)
{
    ControlPoint& added = path.points.back();
    added.control1 = added.control2 = to;
    if (ControlPoint* previous = previous_point(path, path.points.size() - 1))
        previous->control2 = mirrored(to, added.anchor);
}

std::optional<PointDrag> pen_click(FixedPoint press)
{
    const std::optional<PathPlace> end = end_to_continue(press);
    const size_t count = end ? end->path->points.size() : 0;
    const bool closes = count > 1 && point_near(press, end->path->points[end->index == 0 ? count - 1 : 0].anchor);
    const bool on_end = end && !closes && point_near(press, end->point().anchor);
    if (!closes && !on_end && count >= max_shape_points) {
        mtb_beep(1);
        return std::nullopt;
    }
    const RecordingPause pause;
    if (end)
        begin_point_edit(pen_point_step, *end->shape);
    const PathPlace place = end ? *end : begin_new_path();
    end_selection(*current_picture);
    clear_all_point_marks(*current_picture);
    change_shape(*place.shape, [&] {
        if (place.index == 0)
            reverse_open_path(*place.path);
        if (closes)
            close_at_first_anchor(*place.path);
        else if (on_end)
            make_last_anchor_corner(*place.path);
        else
            add_anchor(*place.path, press);
    });
    select_marked_objects();

    const auto drag_to = closes ? turn_first_anchor : on_end ? aim_last_anchor : pull_new_handles;
    const auto move = [=, pressed = place.path->points](FixedPoint to) {
        change_shape(*place.shape, [&] {
            place.path->points = pressed;
            if (to != press)
                drag_to(*place.path, to);
        });
        return true;
    };
    const auto finish = [=](FixedPoint to) {
        if (on_end && count > 1)
            change_shape(*place.shape, [&] { place.path->points.back().flags &= ~handles_shown; });
        record_command("pen_point", {press.x, press.y, to.x, to.y, view_pixel()});
    };
    return PointDrag{press, move, finish, true};
}

// A press on the end of a path is not snapped away from it.
bool pen_tool_click(Event& event)
{
    const FixedPoint press = pointer_in_picture(event);
    return track_point_drag(event, pen_click(path_end_at(press) ? press : snapped_pointer(event)));
}

void set_pen_cursor(Event& event)
{
    enum : int16_t { pen = 141, close_path = 142, over_end = 143, quick_curve = 148, continue_curve = 149 };
    const std::optional<PathPlace> under = path_end_at(pointer_in_picture(event));
    const std::optional<PathPlace> drawn = under ? end_being_drawn() : std::nullopt;
    const bool on_own_end = drawn && drawn->path == under->path;
    if (current_tool == quick_curve_tool)
        mtb_set_cursor(get_cursor(on_own_end ? continue_curve : quick_curve));
    else
        mtb_set_cursor(get_cursor(!under ? pen : on_own_end && drawn->index != under->index ? close_path : over_end));
}

}  // namespace

void register_pen_tool()
{
    static constexpr ScriptCommand commands[] = {
        {"pen_point", needs_document | leaves_object, "p1x %8.5f p1y %8.5f p2x %8.5f p2y %8.5f view_pixel %8.5f",
         {press_x_field, press_y_field, x_field, y_field, pixel_field},
         [](const PlayedToken& token) {
             const RecordedView view(played_length(token.playback, token.number(4)));
             play_point_drag(pen_click(played_point(token, 0)), played_point(token, 2));
             return true;
         }},
    };
    register_script_commands(commands);
    set_point_tool(pen_tool, pen_tool_click);
    tool_actions[pen_tool].set_cursor = tool_actions[quick_curve_tool].set_cursor = set_pen_cursor;
}

}  // namespace canvora
