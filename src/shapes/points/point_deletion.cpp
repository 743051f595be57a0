#include "shapes/points/point_deletion.h"

#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/undo/undo.h"
#include "platform/windows/cursors.h"
#include "platform/windows/events.h"
#include "script/recorder/recording.h"
#include "shapes/paths/shape_changes.h"
#include "shapes/points/point_drag.h"
#include "shapes/points/point_geometry.h"
#include "shapes/points/point_hits.h"
#include "shapes/points/point_scripts.h"

namespace canvora {

constexpr int delete_back_step = 192, delete_points_step = 197, add_point_step = 198, delete_point_step = 199,
              scissors_step = 200;
constexpr int16_t sever_label = 598, closed_scissors_cursor = 146, open_scissors_cursor = 145;

static void show_new_path(Shape& path)
{
    compute_shape_bounds(path);
    update_shape_bounds(*current_picture, path);
}

static void move_path_after(UndoRecord* record, Shape& path, Shape& place)
{
    note_cruiser_moved(record, path);
    list_unlink(path);
    list_insert_after(place, path);
    show_new_path(path);
}

void release_sub_paths(UndoRecord* record_or_null, Shape& path, bool keep_fill)
{
    while (!list_is_empty(path.sub_paths)) {
        auto& sub_path = static_cast<Shape&>(*path.sub_paths.next);
        if (!keep_fill)
            set_shape_flag(sub_path, shape_filled, false);
        move_path_after(record_or_null, sub_path, path);
    }
}

void remove_path(UndoRecord* record_or_null, Shape& path)
{
    update_shape_bounds(*current_picture, path);
    release_sub_paths(record_or_null, path, false);
    if (current_picture->current_cruiser == &path)
        target_object(*current_picture, nullptr);
    remove_floater(*current_picture, path, record_or_null);
}

static void make_open_path(Shape& path, std::vector<ControlPoint> points)
{
    path.points = std::move(points);
    set_segment(path.points.back(), false);
    set_shape_flag(path, shape_open, true);
}

// A new open path that looks like `model` and follows it in its list.
static Shape& add_piece(UndoRecord* record, Shape& model, std::vector<ControlPoint> points)
{
    Shape& piece = *alloc_shape().release();
    copy_shape_values(model, piece);
    piece.selected = model.selected;
    piece.note = model.note;
    make_open_path(piece, std::move(points));
    list_insert_after(model, piece);
    note_cruiser_added(record, piece);
    show_new_path(piece);
    return piece;
}

// Deleting. These two take a path of which some points, but not all, are selected.

static bool is_selected(const ControlPoint& point) { return point.flags & point_selected; }

static void delete_and_join(Shape& path)
{
    std::vector<ControlPoint> kept;
    std::optional<FixedPoint> arriving_at_first;
    for (const ControlPoint& point : path.points) {
        // The segment of a deleted point hands its second control point back to the point before.
        if (!is_selected(point))
            kept.push_back(point);
        else if (!kept.empty())
            kept.back().control2 = point.control2;
        else
            arriving_at_first = point.control2;
    }
    if (is_open(path))
        set_segment(kept.back(), false);
    else if (arriving_at_first)
        kept.back().control2 = *arriving_at_first;
    path.points = std::move(kept);
}

// The path keeps the last run of unselected points; the other runs follow it as new paths.
static void delete_and_sever(UndoRecord* record, Shape& path)
{
    const size_t count = path.points.size();
    const auto starts_run = [&](size_t i) {
        const ControlPoint* previous = previous_point(path, i);
        return !is_selected(path.points[i]) && (!previous || is_selected(*previous));
    };
    size_t start = 0;
    while (!starts_run(start))
        ++start;
    std::vector<std::vector<ControlPoint>> runs;
    for (size_t i = start; i < (is_open(path) ? count : start + count); ++i) {
        if (starts_run(i % count))
            runs.emplace_back();
        if (!is_selected(path.points[i % count]))
            runs.back().push_back(path.points[i % count]);
    }
    release_sub_paths(record, path, false);
    make_open_path(path, std::move(runs.back()));
    runs.pop_back();
    for (Shape* place = &path; std::vector<ControlPoint>& run : runs)
        place = &add_piece(record, *place, std::move(run));
}

// A list as it is now, for loops that add to it and remove from it.
static std::vector<Cruiser*> members_of(const ListLink& list)
{
    std::vector<Cruiser*> members;
    for (Cruiser& member : list_items<Cruiser>(list))
        members.push_back(&member);
    return members;
}

// Returns false when the path is gone.
static bool delete_points_of_path(UndoRecord* record, Shape& path, bool sever)
{
    for (Cruiser* sub_path : members_of(path.sub_paths))
        delete_points_of_path(record, *shape_of(sub_path), sever);
    if (std::ranges::none_of(path.points, is_selected))
        return true;
    if (std::ranges::all_of(path.points, is_selected)) {
        remove_path(record, path);
        return false;
    }
    sever ? delete_and_sever(record, path) : delete_and_join(path);
    return true;
}

// Returns whether anything in the group changed.
static bool delete_points_in(UndoRecord* record, Group& group, bool sever)
{
    bool changed = false;
    for (Cruiser* object : members_of(group.objects)) {
        if (Group* inner = group_of(object)) {
            changed |= delete_points_in(record, *inner, sever);
        } else if (Shape* shape = shape_of(object); shape && has_point_marks(*shape, point_selected)) {
            changed = true;
            note_shape_change(record, *shape);
            update_shape_bounds(*current_picture, *shape);
            if (delete_points_of_path(record, *shape, sever))
                refresh_shape_bounds(*current_picture, *shape);
        }
    }
    return changed;
}

void delete_selected_control_points(bool sever)
{
    delete_points_in(begin_object_undo(*current_picture, delete_points_step), *current_picture, sever);
    finish_object_change(*current_picture);
    record_command("delete_control_points", {sever});
}

bool delete_back_point()
{
    const std::optional<PathPlace> end = selected_path_end();
    if (!end)
        return false;
    const auto [shape, path, index] = *end;
    const bool stays = path->points.size() > 1 || path != shape;
    UndoRecord* record = begin_point_edit(delete_back_step, *shape);
    update_shape_bounds(*current_picture, *shape);
    if (std::vector<ControlPoint>& points = path->points; points.size() == 1) {
        remove_path(record, *path);
    } else {
        points.erase(points.begin() + ptrdiff_t(index));
        set_segment(points.back(), false);
        (index == 0 ? points.front() : points.back()).flags |= point_selected;
    }
    if (stays)
        refresh_shape_bounds(*current_picture, *shape);
    finish_object_change(*current_picture);
    record_command("delete_back");
    return true;
}

// The tools

static void add_point_at(FixedPoint point)
{
    const std::optional<SegmentHit> hit = find_anchor_at(point) ? std::nullopt : find_segment_at(point);
    if (!hit || hit->path->points.size() >= max_shape_points)
        return mtb_beep(1);
    begin_point_edit(add_point_step, *hit->shape);
    change_shape(*hit->shape, [&] { split_shape_segment(*hit->path, hit->index, hit->t); });
    select_only_point({hit->shape, hit->path, hit->index + 1});
    finish_object_change(*current_picture);
    record_command("control_point_add", {point.x, point.y, view_pixel()});
}

static void delete_point_at(FixedPoint point)
{
    const std::optional<PathPlace> anchor = find_anchor_at(point);
    if (!anchor)
        return mtb_beep(1);
    UndoRecord* record = begin_point_edit(delete_point_step, *anchor->shape);
    clear_all_point_marks(*current_picture);
    anchor->point().flags |= point_selected;
    delete_points_in(record, *current_picture, false);
    finish_object_change(*current_picture);
    record_command("control_point_sub", {point.x, point.y, view_pixel()});
}

// The cut point starts and ends the path, which can't hold holes any more.
static void cut_closed_path(UndoRecord* record, const PathPlace& cut, bool on_segment)
{
    Shape& path = *cut.path;
    const bool leaves_shape = on_segment && cut.path != cut.shape;
    if (!leaves_shape)
        release_sub_paths(record, path, false);
    std::vector<ControlPoint> points = path.points;
    std::rotate(points.begin(), points.begin() + ptrdiff_t(cut.index), points.end());
    points.push_back(points.front());
    make_open_path(path, std::move(points));
    set_shape_flag(path, shape_filled, false);
    if (leaves_shape)
        move_path_after(record, path, *cut.shape);
}

static void cut_open_path(UndoRecord* record, const PathPlace& cut)
{
    const std::vector<ControlPoint>& points = cut.path->points;
    const auto at = points.begin() + ptrdiff_t(cut.index);
    add_piece(record, *cut.path, {at, points.end()});
    make_open_path(*cut.path, {points.begin(), at + 1});
}

// Returns whether there was a path to cut.
static bool cut_path_at(FixedPoint point)
{
    const std::optional<PathPlace> anchor = find_anchor_at(point);
    const std::optional<SegmentHit> segment = anchor ? std::nullopt : find_segment_at(point);
    if (!anchor && !segment)
        return false;
    PathPlace cut = anchor ? *anchor : *segment;
    const size_t count = cut.path->points.size();
    const bool splits = segment && segment->t > 0 && segment->t < fixed_one;
    if (segment && segment->t == fixed_one)
        cut.index = (cut.index + 1) % count;
    if (!splits && is_open_end(*cut.path, cut.index))
        return false;
    if (count + splits + !is_open(*cut.path) > max_shape_points) {
        mtb_beep(1);
        return false;
    }
    UndoRecord* record = begin_point_edit(scissors_step, *cut.shape);
    if (anchor)
        clear_all_point_marks(*current_picture);
    change_shape(*cut.shape, [&] {
        if (splits)
            split_shape_segment(*cut.path, cut.index++, segment->t);
        is_open(*cut.path) ? cut_open_path(record, cut) : cut_closed_path(record, cut, !anchor);
    });
    finish_object_change(*current_picture);
    record_command("scissors_click", {point.x, point.y, view_pixel()});
    return true;
}

// The scissors stay closed until the release.
static bool scissors_tool_click(Event& event)
{
    const FixedPoint point = pointer_in_picture(event);
    if (!cut_path_at(point))
        return false;
    mtb_set_cursor(get_cursor(closed_scissors_cursor));
    const auto open_scissors = [](FixedPoint) { mtb_set_cursor(get_cursor(open_scissors_cursor)); };
    return track_point_drag(event, PointDrag{point, nullptr, open_scissors});
}

template <auto edit>
static bool play_click(const PlayedToken& token)
{
    const RecordedView view(played_length(token.playback, token.number(2)));
    edit(played_point(token, 0));
    return true;
}

template <auto edit>
static bool click_with(Event& event)
{
    edit(pointer_in_picture(event));
    return false;
}

void register_point_deletion()
{
    static constexpr std::string_view click_line = "x %8.5f y %8.5f view_pixel %8.5f";
    static constexpr ScriptCommand commands[] = {
        {"delete_control_points", needs_document, "sever %d", {{FieldType::word, {0, 1}, on_off_row(sever_label)}},
         [](const PlayedToken& token) {
             delete_selected_control_points(token.number(0));
             return true;
         }},
        {"delete_back", needs_document, "", {},
         [](const PlayedToken&) {
             delete_back_point();
             return true;
         }},
        {"control_point_add", needs_document, click_line, {x_field, y_field, pixel_field}, play_click<add_point_at>},
        {"control_point_sub", needs_document, click_line, {x_field, y_field, pixel_field}, play_click<delete_point_at>},
        {"scissors_click", needs_document, click_line, {x_field, y_field, pixel_field}, play_click<cut_path_at>},
    };
    register_script_commands(commands);
    set_point_tool(add_point_tool, click_with<add_point_at>);
    set_point_tool(delete_point_tool, click_with<delete_point_at>);
    set_point_tool(scissors_tool, scissors_tool_click);
}

}  // namespace canvora
