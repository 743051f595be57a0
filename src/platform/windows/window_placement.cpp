#include "platform/controls/look.h"
#include "platform/controls/menus.h"
#include "platform/host/host.h"
#include "platform/windows/input.h"
#include "platform/windows/screen.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <utility>

// Where windows lie: moving, sizing, the standard frame, the full screen, and what becomes
// of them when the frame window changes its size.

namespace canvora {

static Window* full_screen = nullptr;
static Rect frame_before_full_screen;           // its content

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
    if (width == rect_width(window->port_rect) && height == rect_height(window->port_rect))
        return;
    damage_screen(window_frame(window));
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
    mtb_move_window(window, content.left, content.top, false);
    mtb_size_window(window, rect_width(content), rect_height(content), true);
}

// As large as the desktop allows.
static Rect largest_content(const Window& window)
{
    const Rect desktop = mtb_get_desktop_region().bounds;
    const FrameSides sides = frame_sides(window);
    return make_rect(desktop.top + sides.top, desktop.left + sides.left, desktop.bottom - sides.bottom,
                     desktop.right - sides.right);
}

void mtb_zoom_window(Window* window, int part, bool to_front)
{
    const bool out = part == in_zoom_out;
    if (out && !window->zoomed)
        window->user_frame = content_rect(*window);
    if (out && mtb_empty_rect(window->standard_frame))
        window->standard_frame = largest_content(*window);
    const Rect target = out ? window->standard_frame : window->user_frame;
    if (!mtb_empty_rect(target))
        place_content(window, target);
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
    if (Window* before = std::exchange(full_screen, nullptr)) {
        place_content(before, frame_before_full_screen);
        draw_title_bar(*before);
    }
    if (window) {
        frame_before_full_screen = content_rect(*window);
        full_screen = window;
        mtb_bring_to_front(window);
        place_content(window, mtb_get_desktop_region().bounds);
    }
    host::set_full_screen(window != nullptr);
    refresh_screen();
}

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

// Palettes at the right or bottom edge go with it.
static void follow_edges(Window& window, const Rect& before, const Rect& now)
{
    constexpr int near = 40;
    const Rect frame = window_frame(&window);
    const bool at_right = frame.right > before.right - near && frame.left > before.right / 2;
    const bool at_bottom = frame.bottom > before.bottom - near && frame.top > before.bottom / 2;
    mtb_move_window(&window, window.origin.h + (at_right ? now.right - before.right : 0),
                    window.origin.v + (at_bottom ? now.bottom - before.bottom : 0), false);
}

// A document window that is larger than the desktop has its scroll bars and size box out of reach.
static void shrink_to_desktop(Window& window)
{
    const Rect room = largest_content(window), content = content_rect(window);
    const int width = std::min(rect_width(content), rect_width(room)), height = std::min(rect_height(content), rect_height(room));
    if (mtb_empty_rect(room) || (width == rect_width(content) && height == rect_height(content)))
        return;
    const int left = std::clamp<int>(content.left, room.left, room.right - width);
    const int top = std::clamp<int>(content.top, room.top, room.bottom - height);
    place_content(&window, make_rect(top, left, top + height, left + width));
}

void screen_was_resized()
{
    static Rect before;
    const Rect now = screen_rect();
    for (Window* window : window_list()) {
        if (window->floating && !mtb_empty_rect(before))
            follow_edges(*window, before, now);
        if (window->content.scale != screen_scale()) {
            resize_content(*window, rect_width(window->port_rect), rect_height(window->port_rect), true);
            window->title_bar = {};
            draw_title_bar(*window);
        }
        if (window == full_screen) {
            place_content(window, mtb_get_desktop_region().bounds);
            continue;
        }
        if (window->proc == document_proc && !window->floating)
            shrink_to_desktop(*window);
        keep_reachable(*window);
    }
    before = now;
    refresh_screen();
}

}  // namespace canvora
