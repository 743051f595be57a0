/*
 * Edits selected points and whole paths: joins or closes open ends, averages anchors, and nests
 * one closed shape in another or releases it again. Each command looks up the selection afresh and
 * returns without a change when it doesn't fit; otherwise it opens an undo step, changes the
 * shapes, finishes the change and records itself. The menu and script tables lead to the same
 * functions, except that a script skips the averaging dialog. register_path_commands builds its
 * conditions from the same selection tests.
 */
#include "shapes/points/path_commands.h"

#include "foundation/dialogs/dialog_tools.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "script/recorder/recording.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/points/point_deletion.h"
#include "shapes/points/point_drag.h"
#include "shapes/points/point_geometry.h"
#include "shapes/points/point_scripts.h"
#include "shell/commands/commands.h"
#include "shell/commands/conditions.h"

namespace canvora {

namespace {

constexpr int make_compound_step = 173, release_compound_step = 174, close_path_step = 188, join_step = 201, average_step = 206;

// Joining and closing

bool can_join_endpoints(const SelectedPoints& points)
{
    return points.count == 2 &&
           std::ranges::all_of(points.first, [](const PathPlace& end) { return is_open_end(*end.path, end.index); });
}

void join_own_ends(Shape& path)
{
    // When both ends lie on one spot, the last point is a duplicate. Without it, the segment that
    // led there runs to the first point instead: four points, the last on the first, become a
    // closed path of three.
    if (path.points.back().anchor == path.points.front().anchor) {
        path.points.pop_back();
        set_shape_flag(path, shape_open, false);
    } else {
        close_path_straight(path);
    }
    paint_as_closed_path(path);
}

void append_path(const PathPlace& a, const PathPlace& b)
{
    // Works on a copy, so b's own path stays whole until the caller removes it. Both are turned so
    // that a's joined end comes last and b's comes first; when both indexes are 0, only a is
    // reversed.
    Shape added;
    copy_shape_values(*b.path, added);
    if (a.index == 0)
        reverse_open_path(*a.path);
    if (b.index != 0)
        reverse_open_path(added);
    std::vector<ControlPoint>& points = a.path->points;
    // One of two anchors on the same spot has to go. It is a's, because b's first point carries
    // the handle that starts b's first segment.
    if (points.back().anchor == added.points.front().anchor)
        points.pop_back();
    else
        set_straight_segment(points.back(), added.points.front().anchor);
    points.insert(points.end(), added.points.begin(), added.points.end());
}

void join_shape_endpoints()
{
    const SelectedPoints points = collect_selected_points();
    if (!can_join_endpoints(points))
        return;
    // A shape is found before its sub-paths, so removing the second path never removes the first.
    const PathPlace &a = points.first[0], &b = points.first[1];
    // A shared anchor counts once: 5 and 4 points join to 8 when the ends touch, and to 9 when
    // they don't.
    const size_t joined_count = a.path->points.size() + b.path->points.size() - (a.point().anchor == b.point().anchor);
    if (a.path != b.path && joined_count > max_shape_points)
        return mtb_beep(1);
    UndoRecord* record = begin_point_edit(join_step, *a.shape);
    if (b.shape != a.shape)
        note_shape_change(record, *b.shape);
    change_shape(*a.shape, [&] {
        if (a.path == b.path)
            return join_own_ends(*a.path);
        append_path(a, b);
        // Read before the removal, after which b.path may no longer be used. The object that held
        // a sub-path stays and needs new bounds.
        const bool was_sub_path = b.path != b.shape;
        remove_path(record, *b.path);
        if (was_sub_path)
            refresh_shape_bounds(*current_picture, *b.shape);
    });
    finish_object_change(*current_picture);
    record_command("join");
}

void close_selected_path()
{
    const std::optional<PathPlace> end = selected_path_end();
    if (!end)
        return;
    begin_point_edit(close_path_step, *end->shape);
    change_shape(*end->shape, [&] {
        close_path_straight(*end->path);
        paint_as_closed_path(*end->path);
    });
    finish_object_change(*current_picture);
    record_command("quick_curve_close");
}

// Averaging

bool average_x = true, average_y = true;

void for_each_selected_anchor(Shape& shape, const std::function<void(FixedPoint& anchor)>& visit)
{
    walk_shape(shape, [&](Shape& path) {
        for (ControlPoint& point : path.points) {
            if (point.flags & point_selected)
                visit(point.anchor);
        }
    });
}

void average_selected_points()
{
    Picture& document = *current_picture;
    const size_t count = collect_selected_points().count;
    if (count < 2)
        return;
    Offset sum;
    // All anchors are summed before the first one moves, or the mean would shift on the way.
    // Anchors at x 10, 20 and 60 give 30.
    for_each_shape_in(document, [&](Shape& shape) {
        for_each_selected_anchor(shape, [&](FixedPoint& anchor) { sum = sum + offset_between({}, anchor); });
    });
    const FixedPoint mean = {real_to_fixed(sum.x / fixed_one / double(count)), real_to_fixed(sum.y / fixed_one / double(count))};
    UndoRecord* record = begin_object_undo(document, average_step);
    for_each_shape_in(document, [&](Shape& shape) {
        if (!has_point_marks(shape, point_selected))
            return;
        note_shape_change(record, shape);
        update_shape_bounds(document, shape);
        for_each_selected_anchor(shape, [&](FixedPoint& anchor) {
            anchor = {average_x ? mean.x : anchor.x, average_y ? mean.y : anchor.y};
        });
        refresh_shape_bounds(document, shape);
    });
    finish_object_change(document);
}

void average_points_command()
{
    constexpr int16_t average_dialog = 315;
    enum { ok = 1, cancel = 2, both_ways = 3, only_y = 4, only_x = 5 };
    Dialog* dialog = collect_selected_points().count > 1 ? show_dialog(average_dialog) : nullptr;
    if (!dialog)
        return;
    // `item` begins as the current choice, so the first round sets the radio button before any hit
    // is awaited. Hits from 3 to 5 become the choice; OK and Cancel end the loop. If a script
    // switched both directions off, the dialog starts with both ways.
    int chosen = average_x == average_y ? both_ways : average_x ? only_x : only_y, item = chosen;
    for (; item > cancel; item = next_dialog_hit())
        choose_dialog_radio(dialog, both_ways, only_x, chosen = item);
    mtb_dispose_dialog(dialog);
    if (item != ok)
        return;
    average_x = chosen != only_y;
    average_y = chosen != only_x;
    average_selected_points();
    record_command("average_points", {average_x, average_y});
}

// Compounds

// From back to front; empty unless exactly two objects are selected, and both are closed shapes.
std::vector<Shape*> shapes_to_compound()
{
    std::vector<Shape*> shapes;
    if (find_selected_objects().count == 2) {
        for_each_selected_object([&](Cruiser& object) {
            if (Shape* shape = shape_of(&object); shape && !is_open(*shape))
                shapes.push_back(shape);
        });
    }
    return shapes.size() == 2 ? shapes : std::vector<Shape*>{};
}

Shape* compound_to_release()
{
    const SelectedObjects selected = find_selected_objects();
    Shape* shape = selected.count == 1 ? shape_of(selected.first) : nullptr;
    return shape && !list_is_empty(shape->sub_paths) ? shape : nullptr;
}

void make_compound_shape()
{
    const std::vector<Shape*> shapes = shapes_to_compound();
    if (shapes.empty())
        return;
    const Rect &back = shapes[0]->bounds, &front = shapes[1]->bounds;
    // The front shape becomes the sub-path only when it is smaller in both directions; otherwise
    // the back one does. A front of 40 by 40 goes into a back of 100 by 100, but a front of 40 by
    // 120 is the parent.
    const bool front_is_smaller = rect_width(front) < rect_width(back) && rect_height(front) < rect_height(back);
    Shape &parent = *shapes[!front_is_smaller], &child = *shapes[front_is_smaller];
    // Nesting puts one more level above the child, so a child that already has the maximum can't
    // go in.
    if (count_shape_levels(child) >= max_shape_levels)
        return mtb_beep(1);
    UndoRecord* record = begin_point_edit(make_compound_step, parent);
    note_shape_change(record, child);
    update_shape_bounds(*current_picture, child);
    target_object(*current_picture, &parent);
    change_shape(parent, [&] {
        // The child has to leave its list before the parent takes ownership, or two lists would
        // hold the same object. The move is noted while it is still linked.
        note_cruiser_moved(record, child);
        list_unlink(child);
        child.selected = false;
        append_sub_path(parent, Owned<Shape>(&child));
        set_shape_direction(parent, 0);
    });
    finish_object_change(*current_picture);
    record_command("make_compound_path");
}

void release_compound_shape()
{
    Shape* shape = compound_to_release();
    if (!shape)
        return;
    UndoRecord* record = begin_point_edit(release_compound_step, *shape);
    change_shape(*shape, [&] { release_sub_paths(record, *shape, true); });
    finish_object_change(*current_picture);
    record_command("release_compound_paths");
}

template <void (*command)()>
void run(const CommandArgs&) { command(); }

template <void (*command)()>
bool play(const PlayedToken&)
{
    // The result is true even when the command found nothing to do, so that doesn't count as a
    // failure of the script.
    command();
    return true;
}

constexpr Command commands[] = {
    {"Join Endpoints", run<join_shape_endpoints>},
    {"Close Selection", run<close_selected_path>},
    {"Average Points", run<average_points_command>},
    {"Make Compound", run<make_compound_shape>},
    {"Release Compound", run<release_compound_shape>},
};

constexpr ScriptCommand script_commands[] = {
    {"join", needs_document, "", {}, play<join_shape_endpoints>},
    {"quick_curve_close", needs_document, "", {}, play<close_selected_path>},
    {"make_compound_path", needs_document, "", {}, play<make_compound_shape>},
    {"release_compound_paths", needs_document, "", {}, play<release_compound_shape>},
    {"average_points", needs_document | recorded_again, "x %d y %d",
     {{FieldType::word, {0, 1}, on_off_row(across_label)}, {FieldType::word, {0, 1}, on_off_row(down_label)}},
     [](const PlayedToken& token) {
         // average_selected_points records nothing itself, unlike the functions run through play.
         average_x = token.number(0);
         average_y = token.number(1);
         average_selected_points();
         return true;
     }},
};

}  // namespace

void register_path_commands()
{
    register_commands(commands);
    register_script_commands(script_commands);
    add_condition_source([](Conditions& conditions) {
        // The commands repeat these tests themselves, since a script gets to them without asking
        // the conditions.
        const SelectedPoints points = collect_selected_points();
        conditions[Condition::several_shapes_selected] = points.count > 1;
        conditions[Condition::can_join_endpoints] = can_join_endpoints(points);
        conditions[Condition::can_make_compound] = !shapes_to_compound().empty();
        conditions[Condition::can_release_compound] = compound_to_release() != nullptr;
    });
}

}  // namespace canvora
