/*
 * Scrolls by shifting the pixels that are already on the screen and adding the rest to the
 * window's update region. Centering and the grabber both work out a distance in window pixels and
 * leave the limits to scroll_picture_by. The grabber keeps its positions in statics between press
 * and release, and tracking does nothing unless begin_grabber_scroll has run. The functions at the
 * end count tiles and look after the area of wet paint.
 */
#include "picture/view/scrolling.h"

#include "foundation/basics/rects.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/view/canvas_redraw.h"
#include "platform/base/time.h"
#include "platform/windows/cursors.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <cstdlib>

namespace canvora {

bool grabber_tracking = false;

constexpr int16_t hand_cursor = 205;

// With 100 to 500 visible in a space of 800, distances from -100 to 300 pass. A view already
// beyond an edge isn't forced back, but can't go further out.
static int limited(int distance, int start, int end, int space)
{
    return std::clamp(distance, std::min(0, -start), std::max(0, space - end));
}

// Moves the pixels of `area`, and with them what is still to be drawn there.
static void scroll_pixels(Window& window, const Rect& area, int dh, int dv)
{
    // What waits to be drawn is taken out of the update region, shifted with the pixels and put
    // back. Left where it was, it would miss the stale pixels that moved.
    Region inside, moved, uncovered;
    mtb_rect_region(inside, area);
    mtb_intersect_region(window.update_region, inside, moved);
    mtb_difference_region(window.update_region, inside, window.update_region);
    mtb_offset_region(moved, dh, dv);
    mtb_intersect_region(moved, inside, moved);
    mtb_scroll_rect(area, dh, dv, uncovered);
    mtb_union_region(moved, uncovered, moved);
    mtb_union_region(window.update_region, moved, window.update_region);
}

void scroll_picture_by(Picture& picture, int dh, int dv)
{
    PictureView& view = picture.view;
    const LongRect& visible = view.visible_scroll_rect;
    dv = limited(dv, visible.top, visible.bottom, view.scroll_space.bottom);
    dh = limited(dh, visible.left, visible.right, view.scroll_space.right);
    if ((dh == 0 && dv == 0) || !picture.window)
        return;
    // The distance is added in scroll points and turned back into a picture position, as dh and dv
    // count window pixels, not document pixels.
    const ScrollPoint center = picture_to_scroll_point(picture, view.scroll_origin);
    view.scroll_origin = scroll_point_to_picture(picture, {center.v + dv, center.h + dh});
    update_view(picture, false);

    PortScope port(picture.window);
    // After such a jump no pixel on the screen can be used again.
    if (std::abs(dv) >= rect_height(view.content) || std::abs(dh) >= rect_width(view.content)) {
        mtb_invalidate_rect(view.content);
        return;
    }
    const Rect clip = picture_area(picture);
    Region content, rulers;                     // areas to invalidate
    mtb_rect_region(content, view.content);
    mtb_rect_region(rulers, clip);
    mtb_difference_region(content, rulers, rulers);
    mtb_union_region(picture.window->update_region, rulers, picture.window->update_region);
    // Also beside the picture: handles, labels and guides may lie there.
    mtb_clip_rect(clip);
    scroll_pixels(*picture.window, clip, -dh, -dv);
    // Opens the clip again, or later drawing in this window would be cut to the picture area.
    mtb_clip_rect(picture.window->port_rect);
}

void center_picture_in_window()
{
    if (!current_picture || !current_picture->window)
        return;
    Picture& picture = *current_picture;
    const ScrollPoint from = picture_to_scroll_point(picture, picture.view.scroll_origin);
    // Half the size in 16.16: a width of 100 times 0x8000 is 50.0.
    const ScrollPoint to = picture_to_scroll_point(picture, {picture.width * 0x8000, picture.height * 0x8000});
    scroll_picture_by(picture, to.h - from.h, to.v - from.v);
    window_hooks.update_scroll_bars(picture);
    invalidate_window(picture.window);
}

static Point grab_start, grab_last;
static uint32_t grab_time = 0;

void begin_grabber_scroll(const Event& event)
{
    grab_start = grab_last = event.where;
    grab_time = mtb_tick_count();
    grabber_tracking = true;
    mtb_set_cursor(get_cursor(hand_cursor));
}

void track_grabber_scroll()
{
    if (!grabber_tracking || !current_picture || !current_picture->window)
        return;
    Picture& picture = *current_picture;
    PortScope port(picture.window);
    Point hand;
    mtb_get_mouse(hand);
    if (hand == grab_last)
        return;
    // The view moves against the hand, so that the picture follows it.
    scroll_picture_by(picture, grab_last.h - hand.h, grab_last.v - hand.v);
    grab_last = hand;
    window_hooks.update_scroll_bars(picture);
}

void end_grabber_scroll()
{
    grabber_tracking = false;
    // Measured at the last tracked position, not at the release.
    const bool stayed = std::abs(grab_last.h - grab_start.h) < 3 && std::abs(grab_last.v - grab_start.v) < 3;
    if (stayed && mtb_tick_count() - grab_time < 30)
        center_picture_in_window();
}

int count_tiles_in_rect(const Picture& picture, const Rect* rect_or_null)
{
    Rect r = whole_picture(picture);
    if (rect_or_null)
        intersect_rect_into(*rect_or_null, r);
    // A rectangle within a single tile gives 2 by 2, so 4.
    return ((r.right - 1) / tile_side - r.left / tile_side + 2) * ((r.bottom - 1) / tile_side - r.top / tile_side + 2);
}

void clip_update_rect_to_picture(Picture& picture)
{
    intersect_rect_into(whole_picture(picture), picture.wet.active_rect);
}

void invalidate_wet_paint()
{
    for (Picture& document : list_items<Picture>(picture_list)) {
        // Documents without wet paint are passed over, which saves redrawing them.
        if (document.wet.plane.table && document.wet.holds_paint)
            invalidate_picture_rect(document, document.wet.active_rect);
    }
}

}  // namespace canvora
