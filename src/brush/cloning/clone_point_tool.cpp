/*
 * Lets the user set and drag clone points, with one set of tool actions instantiated for each
 * side. A press either fills the shared drag record, when it hits an entered point, or passes the
 * click on as a new point. Dragging then writes straight into clone_state for display, and the
 * release puts the starting point back and has the whole move made and recorded as one
 * displacement. Follow and release rely on the record that the press has filled.
 */
#include "brush/automatic/stroke_playback.h"
#include "brush/cloning/clone_commands.h"
#include "brush/cloning/clone_markers.h"
#include "brush/settings/brush_controls.h"
#include "brush/strokes/readiness.h"
#include "brush/strokes/recorded_stroke.h"
#include "picture/document/picture.h"
#include "platform/windows/cursors.h"
#include "platform/windows/events.h"
#include "shell/documents/documents.h"
#include "shell/tools/tools.h"

#include <cmath>

// A click sets the next clone point; a press on one that is there drags it.

namespace canvora {

namespace {

constexpr int16_t cross_cursor = 2;

struct PointDrag {
    size_t index = 0;
    ClonePoint start;
    Point pressed_at;                   // in the window
    bool moved = false;
};
PointDrag drag;

// Valid only after a press has set the index, and while that point still exists.
ClonePoint& dragged_point(bool is_source) { return (is_source ? clone_state.source : clone_state.destination)[drag.index]; }

// Of points that are equally near, the last one. Source points are seen only in the source.
std::optional<size_t> find_clone_point_hit(bool is_source, Point where)
{
    int nearest = 10;
    std::optional<size_t> hit;
    if (is_source && current_picture != clone_source_picture)
        return hit;
    const std::span<const ClonePoint> points = entered_clone_points(is_source);
    for (size_t i = 0; i < points.size(); ++i) {
        const Point at = picture_to_window_point(current_picture->view, points[i].whole);
        // The distance is cut to a whole number before it is compared: 8 across and 7 down is
        // 10.63, becomes 10 and still hits.
        if (const int distance = int(std::hypot(at.h - where.h, at.v - where.v)); distance <= nearest) {
            nearest = distance;
            hit = i;
        }
    }
    return hit;
}

template <bool is_source> bool press(Event& event)
{
    // The same keys let a recorded stroke begin at the click.
    if (!is_source && stroke_playback_mode && clone_state.point_count <= 1) {
        if (prepare_brush(Painter::hand) == Readiness::ready)
            stamp_stroke_at(window_point_to_picture_fixed(current_picture->view, event.where), false);
        return false;
    }
    flash_clone_points(is_source);
    if (const std::optional<size_t> hit = find_clone_point_hit(is_source, event.where)) {
        // Also resets `moved`, which isn't listed here and takes its default. The copy of the
        // point is what the release goes back to.
        drag = {*hit, entered_clone_points(is_source)[*hit], event.where};
        mtb_init_cursor();
        return true;
    }
    (is_source ? click_clone_source_point : click_clone_dest_point)(
        window_point_to_picture_point(current_picture->view, event.where));
    return false;
}

template <bool is_source> void follow(Event& event)
{
    // Once set, it stays set, so the pointer can return to where it was pressed. Until then the
    // point isn't written, and a mere click doesn't round its exact place to a pixel.
    drag.moved = drag.moved || event.where != drag.pressed_at;
    if (!current_picture || !drag.moved)
        return;
    const Point at = window_point_to_picture_point(current_picture->view, event.where);
    if (std::exchange(dragged_point(is_source), {at, {double(at.h), double(at.v)}}).whole != at)
        invalidate_document_windows();
}

// The point is moved from where it began, as a replay will move it.
template <bool is_source> void release(Event& event)
{
    follow<is_source>(event);
    // Taking the end and restoring the start happen together. A point dragged from 10 to 14 is
    // back at 10 before it is moved by 4; left at 14, it would be moved twice. Without a drag the
    // displacement is 0.
    const PlanePoint end = std::exchange(dragged_point(is_source), drag.start).exact;
    move_and_record_clone_point(is_source, int(drag.index), end - drag.start.exact);
}

template <bool is_source> constexpr ToolActions point_actions = {
    .press = press<is_source>,
    .drag = follow<is_source>,
    .release = release<is_source>,
    .draws_itself = false,
    .set_cursor = [](Event& event) {
        if (find_clone_point_hit(is_source, event.where))
            mtb_init_cursor();
        else
            mtb_set_cursor(get_cursor(cross_cursor));
    },
    .enter = [](Picture*) { show_clone_points(is_source, true); },
    .leave = [](Picture*) { show_clone_points(is_source, false); },
};

}  // namespace

void register_clone_point_tool()
{
    clone_source_action = point_actions<true>;
    clone_destination_action = point_actions<false>;
}

}  // namespace canvora
