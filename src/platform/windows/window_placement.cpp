/*
 * Changes a window's origin and content size, and decides where it goes when the room changes.
 * Zooming, full screen and refitting pass through place_content to mtb_move_window and
 * mtb_size_window, which damage the screen at the old and the new frame and then recompute the
 * visible regions. Documents and dialogs remember a chosen and a fitted place, floating windows a
 * home and pushed_to; when the noted position differs from the present one, something else has
 * moved the window since. screen_was_resized picks between the two schemes and compares with the
 * screen it stored last time.
 */
#include "platform/controls/look.h"
#include "platform/controls/menus.h"
#include "platform/host/host.h"
#include "platform/windows/input.h"
#include "platform/windows/screen.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

// Where windows lie: moving, sizing, the standard frame, the full screen, and what becomes
// of them when the frame window changes its size.

namespace canvora {

static Window* full_screen = nullptr;
static Rect frame_before_full_screen;           // its content
static Rect screen_before_full_screen;

Window* full_screen_window()
{
    return full_screen;
}

Region mtb_get_desktop_region()
{
    const Rect screen = screen_rect();
    Region region;
    mtb_set_rect_region(region, screen.left, screen.top + look::menu_bar_height, screen.right, screen.bottom);
    return region;
}

// The frame follows from the origin, so it is damaged once before the change and once after it;
// with only one of the two, either the old picture would stay behind or the new one wouldn't
// appear.
void mtb_move_window(Window* window, int h, int v, bool to_front)
{
    damage_screen(window_frame(window));
    window->origin = {to_coordinate(v), to_coordinate(h)};
    damage_screen(window_frame(window));
    update_visible_regions();
    if (to_front)
        mtb_select_window(window);
}

void mtb_size_window(Window* window, int width, int height, bool update)
{
    width = std::max(0, width);
    height = std::max(0, height);
    // An unchanged size ends here, so place_content can move a window without new pixels or update
    // events.
    if (width == rect_width(window->port_rect) && height == rect_height(window->port_rect))
        return;
    damage_screen(window_frame(window));
    // When no pixels can be had, the window keeps its old size and contents, and zoomed stays as
    // it was.
    if (!resize_content(*window, width, height, update))
        return;
    if (window->proc == document_proc)
        window->zoomed = false;
    draw_title_bar(*window);
    damage_screen(window_frame(window));
    update_visible_regions();
}

static void place_content(Window* window, const Rect& content)
{
    const bool zoomed = window->zoomed;     // only the user's own sizing ends that
    mtb_move_window(window, content.left, content.top, false);
    mtb_size_window(window, rect_width(content), rect_height(content), true);
    window->zoomed = zoomed;
}

// As large as the desktop allows.
static Rect largest_content(const Window& window)
{
    const Rect desktop = mtb_get_desktop_region().bounds;
    const FrameSides sides = frame_sides(window);
    return make_rect(desktop.top + sides.top, desktop.left + sides.left, desktop.bottom - sides.bottom,
                     desktop.right - sides.right);
}

// The place where all of the window shows, as far as there is room. A document shrinks for that, else its
// scroll bars and size box would be out of reach.
static Rect place_inside(const Window& window, const Rect& content)
{
    // Widths and heights here are those of the content, so the room is the desktop less the sides
    // of the frame.
    const Rect room = largest_content(window);
    if (mtb_empty_rect(room))
        return content;
    int width = rect_width(content), height = rect_height(content);
    if (window.proc == document_proc) {
        width = std::min(width, rect_width(room));
        height = std::min(height, rect_height(room));
    }
    // With a room from 0 to 1000, a content 400 wide at left 700 is moved to 600. One wider than
    // the room, which only a window other than a document can be, is put at the room's left edge:
    // the inner max keeps the upper bound from falling below the lower one, which std::clamp
    // doesn't allow.
    const int left = std::clamp<int>(content.left, room.left, std::max<int>(room.left, room.right - width));
    const int top = std::clamp<int>(content.top, room.top, std::max<int>(room.top, room.bottom - height));
    return make_rect(top, left, top + height, left + width);
}

// A smaller screen bends the place that the user chose, and a larger one gives it back. What the user had
// pushed outside stays there unless the screen shrinks in that direction.
static void fit_on_screen(Window& window, bool less_wide, bool less_high)
{
    const Rect content = content_rect(window);
    if (content != window.fitted_place)
        window.chosen_place = content;
    const Rect& chosen = window.chosen_place;
    Rect place = place_inside(window, chosen);
    // Each direction is judged alone: a window that hangs over the right edge stays there when
    // only the height shrinks, provided it still has its chosen left and right.
    if (!less_wide && content.left == chosen.left && content.right == chosen.right) {
        place.left = chosen.left;
        place.right = chosen.right;
    }
    if (!less_high && content.top == chosen.top && content.bottom == chosen.bottom) {
        place.top = chosen.top;
        place.bottom = chosen.bottom;
    }
    place_content(&window, place);
    // Read back instead of copied from place, since sizing can fail; a place that was never
    // reached would look like a move by the user next time.
    window.fitted_place = content_rect(window);
}

void mtb_zoom_window(Window* window, int part, bool to_front)
{
    const bool out = part == in_zoom_out;
    // Noted only on the way out from the user's frame. A second zoom out would otherwise store the
    // standard frame as the user's.
    if (out && !window->zoomed)
        window->user_frame = content_rect(*window);
    if (out && mtb_empty_rect(window->standard_frame))
        window->standard_frame = largest_content(*window);
    const Rect target = out ? window->standard_frame : window->user_frame;
    if (!mtb_empty_rect(target))
        place_content(window, place_inside(*window, target));   // the screen may have shrunk since the frame was noted
    // Must follow place_content, which puts back the value that zoomed had before. Without a user
    // frame the window stays where it is, and only this flag changes.
    window->zoomed = out;
    if (to_front)
        mtb_select_window(window);
}

static void refresh_screen()
{
    if (!menu_bar_menus().empty())
        mtb_draw_menu_bar();
    update_visible_regions();
    damage_screen(screen_rect());
}

void set_full_screen(Window* window)
{
    if (window == full_screen)
        return;
    // Cleared before the old window is placed, so that the calls below already see
    // full_screen_window() as null. When one window follows another directly, the first gets its
    // frame back before the frame of the second is noted in the same variables.
    if (Window* before = std::exchange(full_screen, nullptr)) {
        // The desktop may have ended the full screen long ago, and given the program less room.
        const Rect now = screen_rect(), frame = frame_before_full_screen;
        // Only a smaller screen calls for fitting. Otherwise the noted frame is restored exactly,
        // even if the user had pushed part of it outside.
        const bool smaller = now.right < screen_before_full_screen.right || now.bottom < screen_before_full_screen.bottom;
        place_content(before, smaller ? place_inside(*before, frame) : frame);
        draw_title_bar(*before);
    }
    if (window) {
        frame_before_full_screen = content_rect(*window);
        screen_before_full_screen = screen_rect();
        full_screen = window;
        mtb_bring_to_front(window);
        place_content(window, mtb_get_desktop_region().bounds);
    }
    host::set_full_screen(window != nullptr);
    refresh_screen();
}

// Leaves at least 40 units of a wider frame on the desktop at the left or right, and its top row
// between the menu bar and the lower edge. On a desktop from 0 to 1000, a frame 300 wide may have
// its left between -260 and 960. The min and max with 0 keep the bounds in order for very narrow
// frames or desktops.
void keep_reachable(Window& window)
{
    constexpr int handle = 40;
    const Rect desktop = mtb_get_desktop_region().bounds, frame = window_frame(&window);
    const int top = frame_sides(window).top;
    const int left = std::clamp<int>(frame.left, std::min(0, desktop.left + handle - rect_width(frame)),
                                     std::max(0, desktop.right - handle));
    const int above = std::clamp<int>(frame.top, desktop.top, std::max<int>(desktop.top, desktop.bottom - top));
    if (left != frame.left || above != frame.top)
        mtb_move_window(&window, window.origin.h + left - frame.left, window.origin.v + above - frame.top, false);
}

static constexpr int near = 40;

// A window near the right or bottom edge goes with it.
WindowHome home_of(const Rect& content, const Rect& screen)
{
    WindowHome home;
    // On a screen from 0 to 1000, a content from 780 to 980 ends 20 from the edge and starts past
    // the middle, so h becomes -220; on a screen 1200 wide its corner is then at 980. The second
    // condition keeps a window that spans the screen with the left edge.
    home.at_right = std::abs(content.right - screen.right) < near && content.left > screen.right / 2;
    home.at_bottom = std::abs(content.bottom - screen.bottom) < near && content.top > screen.bottom / 2;
    home.h = to_coordinate(content.left - (home.at_right ? screen.right : screen.left));
    home.v = to_coordinate(content.top - (home.at_bottom ? screen.bottom : screen.top));
    return home;
}

static WindowHome home_of(const Window& window, const Rect& screen)
{
    if (window.origin != window.pushed_to)
        return home_of(content_rect(window), screen);
    WindowHome home = window.home;
    // One that has grown, and had to rise to be whole, doesn't go with the bottom edge, or it would be cut off there again.
    if (home.at_bottom && screen.bottom + home.v - window.origin.v >= near) {
        home.at_bottom = false;
        // The same spot, now told from the top: with a screen from 0 to 800 and v at -100, the
        // corner at 700 becomes v 700.
        home.v = to_coordinate(home.v + rect_height(screen));
    }
    return home;
}

WindowHome home_of(const Window& window) { return home_of(window, screen_rect()); }

Point corner_on_screen(const WindowHome& home)
{
    const Rect screen = screen_rect();
    return {to_coordinate(home.v + (home.at_bottom ? screen.bottom : screen.top)),
            to_coordinate(home.h + (home.at_right ? screen.right : screen.left))};
}

void push_window(Window& window, int h, int v)
{
    // Several pushes in a row keep the first home, because after each one the origin equals
    // pushed_to until something else moves the window.
    if (window.origin != window.pushed_to)
        window.home = home_of(window);
    mtb_move_window(&window, h, v, false);
    window.pushed_to = window.origin;
}

void send_home(Window& window, const WindowHome& home)
{
    // Gives the shift, zero or negative, that brings the far end inside without pushing the near
    // end past first. In a room from 0 to 1000, 900 to 1100 gives -100, while 100 to 1300 gives
    // only -100 instead of -300, as the near end has then reached 0.
    const auto way_inside = [](int from, int to, int first, int last) {
        return std::clamp(last - to, std::min(0, first - from), 0);
    };
    const Point corner = corner_on_screen(home);
    const Rect desktop = mtb_get_desktop_region().bounds, frame = window_frame(&window);
    const int across = corner.h - window.origin.h, down = corner.v - window.origin.v;
    const int left = home.at_right ? 0 : way_inside(frame.left + across, frame.right + across, desktop.left, desktop.right);
    const int up = home.at_bottom ? 0 : way_inside(frame.top + down, frame.bottom + down, desktop.top, desktop.bottom);
    mtb_move_window(&window, corner.h + left, corner.v + up, false);
    keep_reachable(window);
    window.home = home;
    // Noted last, since keep_reachable may have moved the window once more; else the next home_of
    // would take that for a new place.
    window.pushed_to = window.origin;
}

void screen_was_resized()
{
    static Rect before;
    const Rect now = screen_rect();
    const bool unknown = mtb_empty_rect(before);
    const bool less_wide = unknown || now.right < before.right, less_high = unknown || now.bottom < before.bottom;
    // Hidden windows are in the list too, so they are right when shown. Nothing in this loop may
    // reorder the list it walks, which is why the moves pass false for to_front.
    for (Window* window : window_list()) {
        // The home is measured against the old screen, to which the present position belongs. On
        // the first call there is none, so floating windows are only kept reachable.
        if (window->floating && !unknown)
            send_home(*window, home_of(*window, before));
        if (window->content.scale != screen_scale()) {
            // Called directly, because mtb_size_window would return at once: the width and height
            // are the same, only the scale of the pixels differs.
            resize_content(*window, rect_width(window->port_rect), rect_height(window->port_rect), true);
            window->title_bar = {};
            draw_title_bar(*window);
        }
        if (window == full_screen) {
            place_content(window, mtb_get_desktop_region().bounds);
            continue;
        }
        if (window->floating)
            keep_reachable(*window);
        else
            fit_on_screen(*window, less_wide, less_high);
    }
    before = now;
    refresh_screen();
}

}  // namespace canvora
