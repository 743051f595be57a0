/*
 * Keeps the list of windows and derives from it what is covered, what is highlighted and which
 * events are due. Whatever changes the order or visibility ends in order_changed, which sorts the
 * layers, recomputes the visible regions and highlights the dialogs. Invalid areas collect in each
 * window's update_region until mtb_begin_update takes them; activation is found by comparing the
 * front window with the last one that was told. The list owns its windows from mtb_new_window to
 * mtb_close_window.
 */
#include "platform/windows/windows.h"

#include "platform/controls/look.h"
#include "platform/dialogs/dialogs.h"
#include "platform/windows/input.h"
#include "platform/windows/screen.h"

#include <algorithm>
#include <utility>

namespace canvora {

static std::vector<Window*> windows;            // front to back, hidden ones too
static Window* active_window = nullptr;         // the window of the last activate event

const std::vector<Window*>& window_list()
{
    return windows;
}

Window* mtb_front_window()
{
    const auto front = std::ranges::find_if(windows, &Window::visible);
    return front == windows.end() ? nullptr : *front;
}

// Compares addresses only, so closing or reordering null or a window that isn't in the list does
// nothing.
static bool is_listed(const Window* window)
{
    return std::ranges::find(windows, window) != windows.end();
}

// Dialogs and plain boxes above floating windows, those above documents.
static int layer_of(const Window* window)
{
    if (window->floating)
        return 1;
    return window->proc == document_proc ? 2 : 0;
}

// The one that the user works in.
static Window* front_that_stays()
{
    for (Window* window : windows) {
        if (window->visible && !window->floating && window->proc != plain_box)
            return window;
    }
    return nullptr;
}

// Goes from front to back with what is still free of the desktop. A window sees its content within
// that, but takes away its whole frame, so title bars cover the windows behind them too. Hidden
// windows get an empty region and cover nothing.
void update_visible_regions()
{
    Region free = mtb_get_desktop_region();
    for (Window* window : windows) {
        window->visible_region = {};
        if (!window->visible)
            continue;
        Region place;
        mtb_rect_region(place, content_rect(*window));
        mtb_intersect_region(place, free, window->visible_region);
        mtb_rect_region(place, window_frame(window));
        mtb_difference_region(free, place, free);
    }
}

// After windows came, went or changed their order.
static void order_changed()
{
    // Must be stable: within a layer, the order in the list is the one that the user and the
    // program made.
    std::ranges::stable_sort(windows, {}, layer_of);
    update_visible_regions();
    Window* front = front_that_stays();
    for (Window* window : windows) {
        // Documents are left out, as the program highlights them, and so are plain boxes and
        // floating windows.
        if (layer_of(window) == 0 && window->proc != plain_box)
            mtb_highlight_window(window, window == front);
    }
}

uint32_t desk_color = look::desk;

static uint32_t empty_color(int16_t proc)
{
    switch (proc) {
    case document_proc: return desk_color;
    case palette_proc: case palette_zoom_proc: return look::palette;
    case plain_box: return look::value;
    default: return look::panel;
    }
}

static void invalidate(Window& window, const Rect& local)
{
    Rect part;
    if (!mtb_intersect_rect(local, window.port_rect, part))
        return;
    Region added;
    mtb_rect_region(added, part);
    mtb_union_region(window.update_region, added, window.update_region);
}

// Either succeeds whole or returns false with the window untouched, as the new pixels are made
// before anything is changed.
bool resize_content(Window& window, int width, int height, bool update)
{
    PixMap larger;
    const Rect bounds = make_rect(0, 0, height, width);
    if (!make_pixels(larger, bounds, empty_color(window.proc)))
        return false;
    const Rect before = window.port_rect;
    Rect kept;
    // Old pixels can be copied only at the same scale. A kept width of 100 at scale 2 takes 100 *
    // 2 * 4 = 800 bytes in each row, and there are twice as many rows as units of height.
    if (window.content.pixels && window.content.scale == larger.scale && mtb_intersect_rect(before, bounds, kept)) {
        const size_t bytes = size_t(rect_width(kept)) * larger.scale * 4;
        for (int row = 0; row < rect_height(kept) * larger.scale; ++row)
            std::copy_n(window.content.pixels + size_t(row) * window.content.row_bytes, bytes,
                        larger.pixels + size_t(row) * larger.row_bytes);
    }
    window.content = std::move(larger);
    window.map = &window.content;
    window.port_rect = bounds;
    Region inside;
    mtb_rect_region(inside, bounds);
    // Drops invalid parts that now lie outside; they could never be drawn.
    mtb_intersect_region(window.update_region, inside, window.update_region);
    if (update) {
        // Only the strips beyond the kept part need drawing. From 300 wide and 200 high to 400 by
        // 200, the right strip is 300 to 400 and the lower one is empty.
        invalidate(window, make_rect(0, kept.right, height, width));
        invalidate(window, make_rect(kept.bottom, 0, height, width));
    }
    return true;
}

Window* mtb_new_window(const Rect& bounds, std::string_view title, bool visible, int16_t proc, Window* behind,
                       bool close_box, void* ref_value, std::unique_ptr<Window> record)
{
    if (!record)
        record = std::make_unique<Window>();
    Window* window = record.get();
    window->proc = proc;
    window->title = title;
    window->floating = proc == palette_proc || proc == palette_zoom_proc;
    window->highlighted = window->floating;
    window->has_close_box = close_box;
    window->ref_value = ref_value;
    window->origin = {bounds.top, bounds.left};
    // On failure the record is still held by its unique_ptr and is freed on return; the list has
    // not been touched.
    if (!resize_content(*window, std::max(0, rect_width(bounds)), std::max(0, rect_height(bounds)), true) ||
        !make_title_bar(*window))
        return nullptr;
    const auto place = std::ranges::find(windows, behind);
    // Here the list takes over ownership. An unknown window in behind counts like null; either way
    // order_changed then moves the new one into its layer.
    windows.insert(behind && place != windows.end() ? place + 1 : windows.begin(), record.release());
    order_changed();
    draw_title_bar(*window);
    // Enters the list hidden and is shown by the usual way, which invalidates all of it and
    // damages its place on the screen.
    if (visible)
        mtb_show_hide_window(window, true);
    return window;
}

void mtb_close_window(Window* window)
{
    if (!is_listed(window))
        return;
    // Full screen ends while the window still exists, since set_full_screen gives it back its old
    // frame.
    if (window == full_screen_window())
        set_full_screen(nullptr);
    // Ends only because disposing of a control also takes it out of this vector.
    while (!window->controls.empty())
        mtb_dispose_control(window->controls.back());
    mtb_show_hide_window(window, false);
    std::erase(windows, window);
    // Without this, next_activation would send a deactivate event for a window that is gone. As it
    // is, a closed window gets none, and the next event activates the new front.
    if (active_window == window)
        active_window = nullptr;
    order_changed();
    delete window;
}

void mtb_show_hide_window(Window* window, bool show)
{
    if (window->visible == show)
        return;
    // Done before it becomes visible, so it appears at its final place.
    if (show && window->kind == dialog_kind && has_title_bar(*window))
        keep_reachable(*window);        // one that is higher than the screen
    window->visible = show;
    // While it was hidden, the program may have seen no reason to draw.
    if (show)
        invalidate(*window, window->port_rect);
    damage_screen(window_frame(window));
    order_changed();
}

void mtb_show_window(Window* window)
{
    mtb_show_hide_window(window, true);
}

void mtb_hide_window(Window* window)
{
    mtb_show_hide_window(window, false);
}

void mtb_set_window_title(Window* window, std::string_view title)
{
    if (window->title == title)
        return;
    window->title = title;
    draw_title_bar(*window);
}

void mtb_highlight_window(Window* window, bool on)
{
    if (window->highlighted == on)
        return;
    window->highlighted = on;
    draw_title_bar(*window);
}

void mtb_set_floating_window(Window* window)
{
    window->floating = true;
    mtb_highlight_window(window, true);
    order_changed();
}

// Moves it in the order, to the front or behind another one; layers stay.
static void reorder(Window* window, Window* behind)
{
    if (!is_listed(window) || behind == window)
        return;
    std::erase(windows, window);
    const auto place = std::ranges::find(windows, behind);
    windows.insert(behind && place != windows.end() ? place + 1 : windows.begin(), window);
    damage_screen(window_frame(window));
    order_changed();
}

void mtb_bring_to_front(Window* window)
{
    reorder(window, nullptr);
}

void mtb_send_behind(Window* window, Window* behind)
{
    if (behind)
        reorder(window, behind);
    else if (!windows.empty())
        reorder(window, windows.back());
}

void mtb_select_window(Window* window)
{
    mtb_bring_to_front(window);
    if (window->floating || !window->visible)
        return;
    for (Window* other : windows) {
        if (other != window && !other->floating && layer_of(other) == layer_of(window))
            mtb_highlight_window(other, false);
    }
    // Coming to the front of its layer doesn't make it the one the user works in: a document
    // selected beneath an open dialog stays without highlight.
    mtb_highlight_window(window, window == front_that_stays());
}

void mtb_begin_update(Window* window)
{
    // Taken out before the drawing starts, so anything invalidated meanwhile collects in a fresh
    // region and leads to another update event instead of being lost.
    window->update_clip = std::exchange(window->update_region, {});
    window->updating = true;
}

void mtb_end_update(Window* window)
{
    window->update_clip = {};
    window->updating = false;
}

void mtb_invalidate_rect(const Rect& local)
{
    const Port* port = mtb_get_port();
    for (Window* window : windows) {
        // A current port that is no window in the list matches nothing, and the call has no
        // effect.
        if (window == port)
            invalidate(*window, local);
    }
}

void invalidate_window(Window* window)
{
    invalidate(*window, window->port_rect);
}

bool dialog_is_open()
{
    return std::ranges::any_of(windows, [](const Window* window) {
        return window->visible && !window->floating && window->kind == dialog_kind;
    });
}

// A change of front takes two events. With A active and B in front, the first names A with
// modifiers 0 and sets active_window to null; the next names B with active_flag. If take is false
// nothing is noted, and the same event is found again.
bool next_activation(Event& out, bool take)
{
    Window* front = front_that_stays();
    if (front == active_window)
        return false;
    out.window = active_window ? active_window : front;
    out.modifiers = active_window ? 0 : active_flag;
    if (take)
        active_window = active_window ? nullptr : front;
    return true;
}

// Frontmost first. The region isn't cleared here, so looking for an event doesn't use it up, and a
// hidden window keeps its invalid parts until it is shown.
bool next_update(Event& out)
{
    for (Window* window : windows) {
        if (window->visible && !window->update_region.rects.empty()) {
            out.window = window;
            return true;
        }
    }
    return false;
}

}  // namespace canvora
