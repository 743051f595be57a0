/*
 * Handles the events of palette windows and installs the handlers in their window class. Clicks,
 * cursor and tips share the same tests for an open dialog and for shared editing, so the cursor
 * shows beforehand what a click would be refused. Clicks on controls, dragged-out pages and
 * scrolling are handed on to other modules. Registering also fills the hooks through which the
 * rest of the program reaches typed entries and tooltips.
 */
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/net_hooks.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/controls/list_rows.h"
#include "palettes/custom/custom_palettes.h"
#include "palettes/drawers/drawer.h"
#include "palettes/windows/control_clicks.h"
#include "palettes/windows/palette_tips.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/torn_off_pages.h"
#include "palettes/windows/typed_entry.h"
#include "picture/feature_hooks.h"
#include "platform/windows/cursors.h"
#include "platform/windows/wheel.h"
#include "shell/tools/tools.h"

#include <algorithm>
#include <cstdlib>

// What a palette's window does with the events that the loop brings it.

namespace canvora {

static constexpr int16_t forbidden_cursor = 154, move_button_cursor = 224, remove_button_cursor = 226;

// The pages of the other tools change objects or the selection, which a dialog may be about.
static bool shows_harmless_tool(const PaletteRecord& controls)
{
    constexpr Tool harmless[] = {magnifier_tool, grabber_tool, rotate_page_tool, brush_tool, dropper_tool, paint_bucket_tool};
    // Compares pages, not tools: what counts is the page that the controls palette shows now,
    // whichever tool is chosen.
    return std::ranges::any_of(harmless, [&](Tool tool) { return page_of_tool(tool) == controls.current_state_number; });
}

static bool is_off_in_dialog(const PaletteRecord& palette)
{
    // Dropping the sign makes an id and its negative count as the same palette. Custom palettes
    // stay on as a whole, and their controls are judged one by one.
    const int home = std::abs(palette.palette_id);
    return dialog_is_open() && !palette.is_custom &&
           (home == tools_palette || home == objects_palette || (home == controls_palette && !shows_harmless_tool(palette)));
}

static void palette_update(WindowObject* self, Event&)
{
    draw_control(palette_of(self), self->window->update_clip.bounds);
}

static void palette_click(WindowObject* self, Event& event)
{
    PaletteRecord& palette = palette_of(self);
    // The tip goes even if the click is then refused. Refusal in shared editing is explained by a
    // message, while a dialog refuses silently, with just the cursor as a sign.
    close_palette_tip();
    if (!net_editing_allowed()) {
        show_message(another_has_the_floor);
        return;
    }
    if (is_off_in_dialog(palette))
        return;
    // The controls need this window as the current port, and the scope has to last until the click
    // has been handled.
    const PortScope port(self->window);
    select_window_object(self->window);
    // The result isn't needed: a click that no control takes has still selected the window.
    click_palette_controls(palette, event);
}

// 0: the arrow.
static int16_t cursor_over(const PaletteRecord& palette, const Event& event)
{
    constexpr uint16_t moves = command_key | shift_key;
    if (is_off_in_dialog(palette) || !net_editing_allowed())
        return forbidden_cursor;
    if (!palette.is_custom)
        return 0;
    // Both keys must be down, so Command alone changes nothing. Adding Option turns moving into
    // removing.
    if ((event.modifiers & moves) == moves)
        return event.modifiers & option_key ? remove_button_cursor : move_button_cursor;
    // Controls are looked up just while a dialog is open, because none are refused by it
    // otherwise.
    const PaletteObject* control = dialog_is_open() ? clickable_control_at(palette, event.where) : nullptr;
    return control && is_refused_in_dialog(*control) ? forbidden_cursor : 0;
}

static void palette_adjust_cursor(WindowObject* self, Event& event)
{
    PaletteRecord& palette = palette_of(self);
    const int16_t cursor = cursor_over(palette, event);
    // Where a click would be refused, the pointer isn't followed for tips either.
    if (cursor != forbidden_cursor)
        follow_pointer_for_tips(palette, event);
    if (cursor)
        mtb_set_cursor(get_cursor(cursor));
    else
        mtb_init_cursor();
}

// Every move over a palette wakes the event loop, since a tip waits for the pointer to rest.
static MouseRegionUse palette_mouse_region(WindowObject* self, Point local, bool under_mouse, Region& region)
{
    const Window& window = *self->window;
    if (under_mouse) {
        // A region of one pixel, so the smallest move leaves it: the point 30, 40 gives the
        // rectangle 30, 40, 31, 41.
        mtb_set_rect_region(region, local.h, local.v, local.h + 1, local.v + 1);
        return MouseRegionUse::whole;
    }
    region = window.visible_region;
    // The visible region is in screen coordinates; taking off the origin makes it local to the
    // window.
    mtb_offset_region(region, -window.origin.h, -window.origin.v);
    return MouseRegionUse::exclude;
}

static void palette_close(WindowObject* self)
{
    mtb_init_cursor();
    PaletteRecord& palette = palette_of(self);
    // Closing a torn-off page returns it to its palette; other palettes are merely hidden.
    if (palette.is_torn_off_page)
        redock_palette_state(palette);
    else
        set_palette_visible(palette, false);
}

static void palette_drag(WindowObject* self, Event& event)
{
    mtb_init_cursor();
    const Point before = self->window->origin;
    mtb_drag_window(self->window, event.where, screen_rect());
    move_object_to_front(self);
    // A press on the title bar without a move still brings the palette to the front, but doesn't
    // snap it.
    if (self->window->origin != before)
        snap_palette_window(palette_of(self));
}

static void palette_wheel(WindowObject* self, Event& event)
{
    constexpr int rows_in_notch = 3;
    // Kept between events and shared by all palettes, so that small turns can add up to a whole
    // notch. One notch scrolls a drawer by 1 row and a list by 3.
    static int turned = 0;
    const int rows = whole_notches(turned, -event.wheel_v);
    scroll_open_drawer(palette_of(self), rows);
    scroll_shown_list(palette_of(self), rows * rows_in_notch);
}

static void fill_palette_class(WindowObject* object)
{
    object->update = palette_update;
    object->click = palette_click;
    object->adjust_cursor = palette_adjust_cursor;
    object->mouse_region = palette_mouse_region;
    object->close = palette_close;
    object->drag = palette_drag;
    object->wheel = palette_wheel;
    // The direction asked for is ignored, as the palette's own state decides whether it collapses
    // or opens.
    object->zoom = [](WindowObject* self, bool) { toggle_palette_collapsed(palette_of(self)); };
    object->set_visible = [](WindowObject* self, bool show) {
        // Typed text is committed while the window is still as it was, and the menu is rebuilt
        // once the window has changed.
        commit_entry_in(palette_of(self));
        close_palette_tip();
        mtb_show_hide_window(self->window, show);
        rebuild_custom_palette_menu();
    };
}

// Must run before the first palette window is made, because their class has to be registered by
// then.
void register_palette_windows()
{
    register_window_class(palette_class, floating_class, fill_palette_class);
    register_general_palette_commands();
    palette_hooks.run_pending_button_command = commit_pending_text_entry;
    palette_hooks.blink_caret = blink_entry_caret;
    palette_hooks.close_tooltip = close_palette_tip;
    palette_hooks.tooltip_shown = [] { return palette_tip_window() != nullptr; };
    palette_hooks.tooltip_due = palette_tip_is_due;
    palette_hooks.takes_keys = [] { return pending_text_control() != nullptr; };
    palette_hooks.type = type_in_pending_entry;
}

}  // namespace canvora
