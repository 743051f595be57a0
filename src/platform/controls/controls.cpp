/*
 * Creates a window's controls, changes their state and follows the mouse over them. The window's
 * list holds plain pointers; mtb_dispose_control takes a control out of that list and frees it.
 * Setters return early when nothing changes, else store the new state and redraw through
 * mtb_draw_one_control. Where a change uncovers part of the window, the old area is erased before
 * the state changes, because outer_rect works it out from the current rectangle and focus.
 */
#include "platform/controls/controls.h"

#include "platform/controls/control_drawing.h"
#include "platform/controls/menus.h"

#include <algorithm>

namespace canvora {

static bool is_toggle(const Control& c) { return c.proc == check_box_proc || c.proc == radio_button_proc; }

Control* mtb_new_control(Window* window, const Rect& rect, std::string_view title, bool visible, int32_t value,
                         int32_t min, int32_t max, int16_t proc, void* ref_value)
{
    auto* control = new Control;
    control->owner = window;
    control->rect = rect;
    control->title = title;
    control->visible = visible;
    control->proc = proc;
    control->min = min;
    // std::clamp needs min <= max, so a smaller max is raised: min 5 and max 2 give the range 5 to
    // 5 and the value 5.
    control->max = std::max(min, max);
    control->value = std::clamp(value, min, control->max);
    control->ref_value = ref_value;
    window->controls.push_back(control);
    if (visible)
        mtb_draw_one_control(control);
    return control;
}

void mtb_dispose_control(Control* control)
{
    if (!control)
        return;
    if (control->owner) {
        // Hiding erases through the owner's port, so it comes while the control is still whole.
        // The pointer must leave the list before the delete, or the window's next drawing would
        // follow it to freed memory.
        mtb_hide_control(control);
        std::erase(control->owner->controls, control);
    }
    delete control;
}

void mtb_draw_one_control(Control* control)
{
    // Setters call this without asking first: a hidden control, or one without a window, takes its
    // new state silently. The temporary scroll bar of a list is drawn through here too.
    if (!control->visible || !control->owner)
        return;
    PortScope port(control->owner);
    draw_control(*control);
}

// The control with the frame that shows the focus, or with what its letters have below.
static Rect outer_rect(const Control& control)
{
    // Rings reach 3 units out around buttons and check boxes and 2 around popups; 3 covers them
    // all, and also the 2 units below a toggle's title.
    Rect r = control.rect;
    if (control.focused)
        mtb_inset_rect(r, -3, -3);
    else if (is_toggle(control))
        r.bottom += 2;
    return r;
}

static void erase_control(const Control& control)
{
    PortScope port(control.owner);
    mtb_erase_rect(outer_rect(control));
}

void mtb_show_control(Control* control)
{
    if (control->visible)
        return;
    // Set before the drawing, which skips hidden controls.
    control->visible = true;
    mtb_draw_one_control(control);
}

void mtb_hide_control(Control* control)
{
    if (!control->visible)
        return;
    erase_control(*control);
    control->visible = false;
}

void move_control(Control* control, const Rect& rect)
{
    if (control->rect == rect)
        return;
    if (control->visible)
        erase_control(*control);
    control->rect = rect;
    mtb_draw_one_control(control);
}

void mtb_draw_controls(Window* window)
{
    for (Control* control : window->controls)
        mtb_draw_one_control(control);
}

void mtb_update_controls(Window* window, const Region& region)
{
    for (Control* control : window->controls) {
        if (mtb_rect_in_region(outer_rect(*control), region))
            mtb_draw_one_control(control);
    }
}

static int part_at(const Control& control, Point local)
{
    if (!control.visible || control.highlight == control_inactive || !mtb_point_in_rect(local, control.rect))
        return no_part;
    if (control.proc == scroll_bar_proc)
        return scroll_bar_part(control, local);
    return is_toggle(control) ? in_check_box : in_button;
}

int mtb_find_control(Point local, Window* window, Control*& out)
{
    out = nullptr;
    // Backwards, because mtb_draw_controls draws in list order: where two controls overlap, the
    // one drawn last is found.
    for (size_t i = window->controls.size(); i-- > 0;) {
        if (const int part = part_at(*window->controls[i], local)) {
            out = window->controls[i];
            return part;
        }
    }
    return no_part;
}

bool choose_in_popup(Control* popup)
{
    Menu* menu = popup->menu.get();
    if (!menu)
        return false;
    for (int item = 1; item <= mtb_count_menu_items(menu); ++item)
        mtb_check_menu_item(menu, item, item == popup->value);
    // mtb_local_to_global works with the current port, so the owner's must be set before the
    // corner is converted.
    PortScope port(popup->owner);
    constexpr int menu_indent = 18;     // of a menu's texts against the control's, so that they don't move
    Point corner = {popup->rect.top, to_coordinate(popup->rect.left - menu_indent)};
    mtb_local_to_global(corner);
    mtb_highlight_control(popup, in_button);
    const MenuChoice choice = mtb_popup_menu_select(menu, corner.v, corner.h, popup->value);
    mtb_highlight_control(popup, no_part);
    const int32_t old_value = popup->value;
    if (choice.item)
        mtb_set_control_value(popup, choice.item);
    // Choosing the current item again, or none, counts as no change.
    return popup->value != old_value;
}

int mtb_track_control(Control* control, Point local, void (*action)(Control*, int part))
{
    PortScope port(control->owner);
    const int part = part_at(*control, local);
    if (part == no_part)
        return no_part;
    if (control->proc == scroll_bar_proc)
        return track_scroll_bar(*control, local, action, false);
    if (control->proc == popup_proc)
        return choose_in_popup(control) ? part : no_part;

    Point now = local;
    mtb_highlight_control(control, int16_t(part));
    while (mtb_still_down()) {
        mtb_get_mouse(now);
        const bool inside = mtb_point_in_rect(now, control->rect);
        // Redraws only when the mouse crosses the edge, as an equal highlight returns at once.
        // `action` however runs in each round while the mouse is inside.
        mtb_highlight_control(control, inside ? int16_t(part) : 0);
        if (inside && action)
            action(control, part);
    }
    // Read once more after the release: its position decides, so letting go outside cancels the
    // click.
    mtb_get_mouse(now);
    mtb_highlight_control(control, no_part);
    return mtb_point_in_rect(now, control->rect) ? part : no_part;
}

int32_t mtb_get_control_value(const Control* control) { return control->value; }

void mtb_set_control_value(Control* control, int32_t value)
{
    // The menu may have gained or lost items since the last call, so max is counted anew. With an
    // empty menu and min 1, max becomes 0; the inner std::max then keeps the bounds in order and
    // the value is 1.
    if (control->proc == popup_proc && control->menu)
        control->max = mtb_count_menu_items(control->menu.get());
    value = std::clamp(value, control->min, std::max(control->min, control->max));
    if (value == control->value)
        return;
    control->value = value;
    mtb_draw_one_control(control);
}

void set_control_range(Control* control, int32_t min, int32_t max)
{
    max = std::max(min, max);
    if (control->min == min && control->max == max)
        return;
    control->min = min;
    control->max = max;
    // A value outside the new range moves to its nearer end: 8 becomes 5 in a range of 0 to 5.
    control->value = std::clamp(control->value, min, max);
    mtb_draw_one_control(control);
}

void mtb_highlight_control(Control* control, int16_t part)
{
    if (control->highlight == part)
        return;
    control->highlight = part;
    mtb_draw_one_control(control);
}

void set_control_title(Control* control, std::string_view title)
{
    if (control->title == title)
        return;
    control->title = title;
    mtb_draw_one_control(control);
}

void set_control_focus(Control* control, bool on)
{
    if (control->focused == on)
        return;
    // Done while `focused` is still true, so that the erased area includes the ring. Gaining the
    // focus uncovers nothing and needs no erasing.
    if (control->visible && control->focused)
        erase_control(*control);
    control->focused = on;
    mtb_draw_one_control(control);
}

}  // namespace canvora
