#include "brush/strokes/straight_lines.h"

#include "brush/strokes/line_directions.h"
#include "brush/strokes/stroke.h"
#include "foundation/basics/fixed_math.h"
#include "palettes/rulers/snapping.h"
#include "picture/document/picture.h"
#include "picture/undo/undo.h"
#include "platform/drawing/drawing.h"
#include "platform/windows/events.h"
#include "platform/windows/windows.h"
#include "shell/tools/brush_draw_style.h"

namespace canvora {

// Lines start at last_stroke_point, which undo takes back with them.
struct LineStart {
    bool set = false, mark_shown = false;
    FixedPoint mark;                    // in the picture: it scrolls with it
    Point start, end;                   // of the line that is being stretched
    bool line_shown = false;
};
static LineStart line;

static void draw_mark(Point at)
{
    const Rect circle = make_rect(at.v - 3, at.h - 3, at.v + 4, at.h + 4);
    mtb_pen_normal();
    set_fore_color(0xFFFFFF);
    mtb_paint_oval(circle);
    set_fore_color(0);
    mtb_frame_oval(circle);
    mtb_move_to(at.h - 6, at.v);
    mtb_line_to(at.h + 6, at.v);
    mtb_move_to(at.h, at.v - 6);
    mtb_line_to(at.h, at.v + 6);
}

void erase_brush_cursor_mark()
{
    if (line.mark_shown && current_picture && current_picture->window) {
        PortScope port(current_picture->window);
        const Point at = picture_fixed_to_window_point(current_picture->view, line.mark);
        mtb_invalidate_rect(make_rect(at.v - 7, at.h - 7, at.v + 8, at.h + 8));     // one more for rounding
    }
    line.set = line.mark_shown = false;
}

bool end_brush_polyline()
{
    const bool drawn = brush_draw_style == BrushDrawStyle::straight_lines && line.set;
    erase_brush_cursor_mark();
    return drawn;
}

// Drawn twice, it is gone.
static void flip_line()
{
    mtb_pen_normal();
    mtb_pen_mode(pen_xor);
    mtb_move_to(line.start.h, line.start.v);
    mtb_line_to(line.end.h, line.end.v);
    mtb_pen_normal();
}

bool press_line(Point point)
{
    const PictureView& view = current_picture->view;
    line.line_shown = false;
    if (line.set) {
        if (line.mark_shown)
            last_stroke_point = line.mark;      // undo may have brought back an older one
        erase_brush_cursor_mark();
        line.set = true;
        line.start = picture_fixed_to_window_point(view, last_stroke_point);
        line.end = point;
        return true;
    }
    last_stroke_point = snap_pointer(point);
    draw_mark(point);
    line.mark = last_stroke_point;
    line.set = line.mark_shown = true;
    return false;
}

void stretch_line(Point point, uint16_t modifiers)
{
    snap_pointer(point);
    if ((modifiers & (shift_key | option_key | command_key)) == (shift_key | option_key))
        point = constrain_line_point(line.start, point);
    if (line.line_shown && point == line.end)
        return;
    if (line.line_shown)
        flip_line();
    line.end = point;
    flip_line();
    line.line_shown = true;
}

// At one pixel a tick, in pieces that scripts can tell the time of.
static void paint_from_to(FixedPoint from, FixedPoint to, Fixed length)
{
    constexpr int longest_piece = 240, start_time = 1000;
    const int ticks = (length >> 16) + 1;
    const auto at = [&](int tick) {
        const auto between = [&](Fixed a, Fixed b) { return fixed_add(a, (int64_t(b) - a) * tick / ticks); };
        return StrokePoint{between(from.x, to.x), between(from.y, to.y), start_time + tick, fixed_one};
    };
    begin_stroke(at(0));
    for (int tick = longest_piece; tick < ticks; tick += longest_piece)
        continue_stroke(at(tick));
    continue_stroke(at(ticks));
    end_stroke();
}

void paint_line()
{
    if (line.line_shown)
        flip_line();
    line.line_shown = false;
    if (!line.set)
        return;                         // another document has come to the front
    const FixedPoint start = last_stroke_point;
    const FixedPoint end = snap_pointer(line.end);
    const Fixed length = fixed_hypot(fixed_add(end.x, -int64_t(start.x)), fixed_add(end.y, -int64_t(start.y)));
    if (length == 0)
        return;
    paint_from_to(start, end, length);
    last_stroke_point = end;
}

}  // namespace canvora
