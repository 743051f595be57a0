/*
 * Shifts rectangles into a room or onto the desktop without resizing them, and marks a rectangle
 * by inverting four strips round it.
 */
#include "foundation/dialogs/screen_tools.h"

#include "foundation/basics/rects.h"
#include "platform/windows/windows.h"

namespace canvora {

// How far a span has to move to lie inside another.
static int way_inside(int from, int to, int inside_from, int inside_to)
{
    // The left or top edge wins: 50 to 150 in a room of 0 to 100 moves by -50, but 0 to 150 stays,
    // as max(-50, 0) is 0.
    return std::max(std::min(0, inside_to - to), inside_from - from);
}

Rect place_in_room(const Rect& rect, const Rect& room)
{
    Rect placed = rect;
    offset_rect(placed, way_inside(rect.left, rect.right, room.left, room.right),
                way_inside(rect.top, rect.bottom, room.top, room.bottom));
    return placed;
}

Rect place_on_desktop(const Rect& rect) { return place_in_room(rect, mtb_get_desktop_region().bounds); }

void invert_rect_frame(const Rect& r)
{
    // The strips must not overlap, as a pixel inverted twice looks untouched; so each takes just
    // one corner.
    mtb_invert_rect(make_rect(r.top, r.left - 2, r.bottom + 2, r.left));
    mtb_invert_rect(make_rect(r.bottom, r.left, r.bottom + 2, r.right + 2));
    mtb_invert_rect(make_rect(r.top - 2, r.right, r.bottom, r.right + 2));
    mtb_invert_rect(make_rect(r.top - 2, r.left - 2, r.top, r.right));
}

}  // namespace canvora
