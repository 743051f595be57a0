/*
 * Edits the current gradation in place as a ramp of points, in a modal dialog. Opening it, or
 * choosing another gradation meanwhile, goes through restart_gradation_editor, which keeps a copy
 * and then turns the gradation into points. Mouse, keys and controls change points and segments by
 * way of the shared `editor` state and end in show_edit, which passes the change on and redraws
 * the ramp. Unless the user confirms with OK, the kept copy goes to take_edit_back once the dialog
 * is gone.
 */
#include "materials/gradations/gradation_editor.h"

#include "color/active_colors.h"
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/sliders/dialog_sliders.h"
#include "materials/gradations/gradation_library.h"
#include "palettes/controls/control_drawing.h"
#include "platform/controls/look.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr int16_t editor_dialog = 32, slider_labels = 2;
constexpr int slope_label = 100;
enum Item { ok = 1, cancel, ramp_item, slope_item, blend_title, blend_item, linear_item };

// In the ramp's item.
constexpr int strip_top = 16, strip_bottom = 32, first_column = 7, strip_steps = 190;
constexpr int handle_top = 2, handle_bottom = 9, marker_top = 28, marker_bottom = 35, marker_reach = 3;

// Closing puts a fresh Editor in place, so no selection outlasts its dialog. `point` and `segment`
// are indexes into the current gradation, and have to be renewed or set to -1 when an insertion,
// deletion or swap moves what they refer to.
struct Editor {
    Dialog* dialog = nullptr;           // null while it is closed
    int point = -1, segment = -1;       // what is selected; at most one of them
    bool linear = true;
    Fixed smoothness = 0;               // the slider: 1.0 less a third of the slope
    Gradation before;                   // the edit
};
Editor editor;

// These look up current_gradation at each call, because another one can take its place while the
// dialog is open. A reference they return must not be kept across an insertion or deletion.
std::vector<RampPoint>& points() { return current_gradation.points; }
int last_point() { return int(points().size()) - 1; }
RampPoint& point_at(int i) { return points()[size_t(i)]; }
RampSegment& segment_at(int i) { return current_gradation.segments[size_t(i)]; }
bool inner_point_selected() { return editor.point > 0 && editor.point < last_point(); }

// Adding 0x8000 rounds to the nearest column: a position of 0.25 is 47.5 steps, which becomes 48
// and so column 55.
int column_of(Fixed position) { return first_column + ((position * strip_steps + 0x8000) >> 16); }
Fixed position_of(int column) { return mtb_fixed_ratio(column - first_column, strip_steps); }

// The handle is a fraction of its segment, so it moves along with either end. Between points at
// 0.2 and 0.6, a handle of 0.5 lies at 0.4, which is column 83.
int handle_column(int i)
{
    return column_of(point_at(i).position + fixed_mul(point_at(i + 1).position - point_at(i).position, segment_at(i).handle));
}

// Turns the current gradation into one of points.
void unpack_gradation_for_editor()
{
    Gradation& gradation = current_gradation;
    if (gradation.kind == GradationKind::edited)
        return;
    std::vector<uint32_t> colors = std::exchange(gradation.colors, {});
    // Without colors the ramp is that of the two active colors. A capture of more than 24 colors
    // has no room as points and becomes that ramp too.
    if (colors.empty() || colors.size() > max_ramp_points)
        colors = {background_color(), current_color()};
    // A single color is doubled, because a ramp needs two ends and the spacing below divides by
    // the count less one. Five colors land at 0, 0.25, 0.5, 0.75 and 1.0.
    colors.resize(std::max<size_t>(colors.size(), 2), colors.front());
    gradation.kind = GradationKind::edited;
    for (size_t i = 0; i < colors.size(); ++i)
        gradation.points.push_back({mtb_fixed_ratio(int(i), int(colors.size()) - 1), colors[i], 0});
    gradation.segments.resize(colors.size() - 1);
}

// Drawing

void draw_marker(std::initializer_list<SmoothPoint> corners, bool selected)
{
    constexpr uint32_t selected_face = 0x606060, face = 0xB0B0B0;
    std::vector<SmoothPoint> outline = corners;
    outline.push_back(outline.front());
    // Drawn first and wider than the black line, so that 0.6 of a pixel of white stays visible
    // around the marker.
    draw_smooth_line(outline, 2.2f, look::white);
    paint_polygon(corners, selected ? selected_face : face);
    draw_smooth_line(outline, 1, look::black);
}

// Serves as the item's draw routine as well as show_edit, hence the dialog comes as a parameter.
// Points are painted in index order, so of two in the same place the later one is on top.
void draw_gradation_editor(Dialog* dialog, int item)
{
    constexpr uint32_t ground = 0xB0B0B0;
    constexpr int tick_top = 6, tick_bottom = 11;
    const Rect area = dialog_item(dialog, item).rect;
    const auto column = [&](int h, int top, int bottom) {
        return make_rect(area.top + top, area.left + h, area.top + bottom, area.left + h + 1);
    };
    fill_rect(area, ground);
    // Both ends are included, which makes 191 columns for 190 steps, so that 0 and 1.0 have
    // columns of their own.
    for (int h = first_column; h <= first_column + strip_steps; ++h)
        fill_rect(column(h, strip_top, strip_bottom), editor_color_at(current_gradation, position_of(h)));
    for (int i = 0; i <= last_point(); ++i) {
        const int h = column_of(point_at(i).position);
        const float x = float(area.left + h) + 0.5f;
        const float tip = float(area.top + marker_top), base = float(area.top + marker_bottom) - 0.5f;
        fill_rect(column(h, tick_top, tick_bottom), look::black);
        draw_marker({{x, tip}, {x + marker_reach, tip + 3}, {x + marker_reach, base}, {x - marker_reach, base},
                     {x - marker_reach, tip + 3}},
                    i == editor.point);
    }
    for (int i = 0; i < last_point(); ++i) {
        const float x = float(area.left + handle_column(i)) + 0.5f;
        const float top = float(area.top + handle_top) + 0.5f, bottom = float(area.top + handle_bottom) - 0.5f;
        draw_marker({{x - marker_reach, top}, {x + marker_reach, top}, {x + marker_reach, bottom}, {x - marker_reach, bottom}},
                    i == editor.segment);
    }
}

// At once, since drags in the dialog and in the palettes have loops of their own.
void show_edit()
{
    const PortScope port(editor.dialog);
    show_gradation();
    draw_gradation_editor(editor.dialog, ramp_item);
}

void set_item_shown(int item, bool shown) { (shown ? show_dialog_item : hide_dialog_item)(editor.dialog, item); }

// Brings the controls in line with a new selection. The slope slider belongs to a point and is
// hidden while the ramp is linear, as slopes have no effect then; the blend menu belongs to a
// segment.
void select(int point, int segment)
{
    editor.point = point;
    editor.segment = segment;
    // The inverse of take_slope: a slope of 0 shows as 1.0, one of 3.0 as 0.
    if (point >= 0)
        set_slider_value_quietly(*dialog_slider(editor.dialog, slope_item), fixed_one - point_at(point).slope / 3);
    if (segment >= 0)
        set_dialog_item_value(editor.dialog, blend_item, int(segment_at(segment).blend));
    set_item_shown(slope_item, point >= 0 && !editor.linear);
    invalidate_dialog_item(editor.dialog, slope_item);
    set_item_shown(blend_title, segment >= 0);
    set_item_shown(blend_item, segment >= 0);
    show_edit();
}

void select_gradation_point(int point)
{
    if (point == editor.point)
        return;
    // The selection changes before the active color does. The other way round, a call of
    // store_color_in_ramp_point during the color change would recolor the point selected before.
    select(point, -1);
    set_active_color(point_at(point).color);
}

// The mouse

void drag_point(Point last)
{
    const int left = dialog_item(editor.dialog, ramp_item).rect.left;
    for (bool down = true; down;) {
        repaint_palettes();
        down = mtb_still_down();
        Point mouse;
        mtb_get_mouse(mouse);
        if (std::exchange(last, mouse).h == mouse.h)
            continue;
        // A reference, so that the selection follows the point through the swaps below.
        int& i = editor.point;
        point_at(i).position = position_of(std::clamp(mouse.h - left, first_column, first_column + strip_steps));
        // Keeps the dragged point in order when it passes a neighbor, without displacing the first
        // or last. With points at 0, 0.3, 0.6 and 1.0, dragging the second to 0.7 makes it the
        // third. Segments stay where they are, since they belong to the gaps.
        for (; i + 1 < last_point() && point_at(i + 1).position < point_at(i).position; ++i)
            std::swap(point_at(i), point_at(i + 1));
        for (; i - 1 > 0 && point_at(i - 1).position > point_at(i).position; --i)
            std::swap(point_at(i), point_at(i - 1));
        show_edit();
    }
}

// Of the points that lie on the first one, only the topmost can be picked.
int point_at_column(int column)
{
    constexpr Fixed on_first_point = 7;
    int first = 0;
    // An inner point dragged to the very start would otherwise be out of reach behind the first
    // one, which cannot be dragged. At the other end the search below meets inner points before
    // the last one anyway.
    for (int i = 1; i < last_point(); ++i)
        if (point_at(i).position - point_at(0).position < on_first_point)
            first = i;
    for (int i = first; i <= last_point(); ++i)
        if (std::abs(column - column_of(point_at(i).position)) <= marker_reach)
            return i;
    return -1;
}

// Returns its place, or -1.
int insert_point(Fixed position)
{
    if (position <= 0 || position >= fixed_one || points().size() >= max_ramp_points)
        return -1;
    int before = 0;
    // Stops short of the last point, so that the new one becomes an inner point. At an equal
    // position it goes behind those already there.
    while (before + 1 < last_point() && point_at(before + 1).position <= position)
        ++before;
    // Sampled before the ramp changes, so that the new point takes the color already seen at its
    // place. The option key puts in the current color instead.
    const uint32_t color = current_modifiers() & option_key ? current_color() : editor_color_at(current_gradation, position);
    // Both halves of the split segment keep its blend and easing, and have their handles in the
    // middle.
    segment_at(before).handle = fixed_one / 2;
    const RampSegment segment = segment_at(before);
    points().insert(points().begin() + before + 1, {position, color, 0});
    current_gradation.segments.insert(current_gradation.segments.begin() + before + 1, segment);
    // The old index may equal the new place, and select_gradation_point would then return without
    // selecting the new point.
    editor.point = -1;
    return before + 1;
}

bool click_gradation_editor(Dialog* dialog, int item, Point local)
{
    const Rect area = dialog_item(dialog, item).rect;
    const int column = local.h - area.left, row = local.v - area.top;
    for (int i = 0; i < last_point() && row >= handle_top && row < handle_bottom; ++i) {
        if (std::abs(column - handle_column(i)) <= marker_reach) {
            select(-1, i);
            return true;
        }
    }
    // The rows of markers and strip overlap from 28 to 31. Markers are tried first, and a click
    // there that misses them still inserts a point.
    int point = row >= marker_top && row < marker_bottom ? point_at_column(column) : -1;
    if (point < 0 && row >= strip_top && row < strip_bottom)
        point = insert_point(position_of(column));
    if (point < 0)
        return false;
    select_gradation_point(point);
    if (inner_point_selected())
        drag_point(local);
    return true;
}

// Keys

void delete_point()
{
    // The segment to the right goes with the point, so the one to its left now spans the gap. This
    // needs an inner point: the last has no segment to its right, and the ramp must keep both
    // ends.
    points().erase(points().begin() + editor.point);
    current_gradation.segments.erase(current_gradation.segments.begin() + editor.point);
    select(-1, -1);
}

void nudge_point(int columns)
{
    // A step is one column, about 345 of 65,536. Unlike a drag, this leaves the order of the
    // points alone, so a point may pass its neighbor in position and keep its index.
    Fixed& position = point_at(editor.point).position;
    position = std::clamp(position + columns * position_of(first_column + 1), 0, fixed_one);
    show_edit();
}

// Without a selected point the keys do what they do in any dialog.
bool editor_key_filter(Dialog*, Event& event, int& item)
{
    if ((event.kind != key_down && event.kind != auto_key) || editor.point < 0)
        return false;
    const char32_t key = event_character(event);
    if (key == char_home || key == char_end) {
        select_gradation_point(key == char_home ? 0 : last_point());
    } else if (key == char_tab) {
        select_gradation_point(editor.point == last_point() ? 0 : editor.point + 1);
    } else if (key == char_backspace || key == char_delete) {
        if (inner_point_selected())
            delete_point();
    } else if (key == char_left || key == char_right) {
        if (inner_point_selected())
            nudge_point(key == char_left ? -1 : 1);
    } else {
        return false;
    }
    // A number above `cancel` keeps the dialog's loop running, and no branch there acts on this
    // one.
    item = ramp_item;
    return true;
}

// The other items

void take_slope()
{
    // A slider at 0.25 gives a slope of 2.25.
    if (editor.point >= 0)
        point_at(editor.point).slope = 3 * (fixed_one - editor.smoothness);
    show_edit();
    repaint_palettes();
}

void toggle_linear()
{
    editor.linear = !editor.linear;
    // The dialog has one switch for the whole ramp. Segments that came with mixed settings become
    // alike here, although the switch at first showed just that of segment 0.
    for (RampSegment& segment : current_gradation.segments)
        segment.linear = editor.linear;
    set_dialog_item_value(editor.dialog, linear_item, editor.linear);
    select(editor.point, editor.segment);
}

}  // namespace

void restart_gradation_editor()
{
    if (!editor.dialog)
        return;
    // Copied before the unpacking, so that Cancel brings back the gradation in its own kind. When
    // another gradation is chosen meanwhile, Cancel returns to that one.
    editor.before = current_gradation;
    unpack_gradation_for_editor();
    editor.linear = segment_at(0).linear;
    set_dialog_item_value(editor.dialog, linear_item, editor.linear);
    select(-1, -1);
}

void store_color_in_ramp_point()
{
    if (!editor.dialog || editor.point < 0)
        return;
    point_at(editor.point).color = active_color().rgb;
    show_edit();
}

void edit_gradation_dialog()
{
    // There is one `editor`, so a second dialog is refused while the first is open.
    if (editor.dialog || !(editor.dialog = open_dialog(editor_dialog)))
        return;
    int item = 0;
    Gradation before;
    {
        struct Session {                // ends also when an allocation fails
            // `editor` is emptied before the dialog is disposed of, so whatever asks during the
            // disposal finds it closed.
            ~Session() { mtb_dispose_dialog(std::exchange(editor, {}).dialog); }
        } const session;
        dialog_item(editor.dialog, ramp_item).draw = draw_gradation_editor;
        dialog_item(editor.dialog, ramp_item).click = click_gradation_editor;
        new_dialog_slider(editor.dialog, slope_item,
                          {.value = &editor.smoothness, .step = fixed_one / 256, .readout = percent_readout,
                           .changed = take_slope, .label = mtb_get_indexed_string(slider_labels, slope_label)});
        restart_gradation_editor();
        mtb_show_window(editor.dialog);
        for (mtb_modal_dialog(editor_key_filter, item); item > cancel; mtb_modal_dialog(editor_key_filter, item)) {
            if (item == slope_item) {
                take_slope();
            } else if (item == linear_item) {
                toggle_linear();
            } else if (item == blend_item && editor.segment >= 0) {
                segment_at(editor.segment).blend = RampBlend(dialog_item_value(editor.dialog, blend_item));
                show_edit();
            }
        }
        // Has to be taken out within the session, whose end clears `editor`.
        before = std::move(editor.before);
    }
    if (item != ok)
        take_edit_back(std::move(before));
}

}  // namespace canvora
