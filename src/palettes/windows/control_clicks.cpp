/*
 * Finds the controls under a click and carries the click out for the kind of control.
 * click_palette_controls first settles a typed entry and the editing of custom palettes, then
 * offers the click to the controls at that point from the top down. A click function that returns
 * false passes the click on to the control beneath; true ends it. Functions that follow the mouse
 * stay in their own loop until the button is released. A control takes its new state before its
 * command runs, so the command can read it there.
 */
#include "palettes/windows/control_clicks.h"

#include "foundation/basics/rects.h"
#include "foundation/sliders/slider.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/custom/button_gestures.h"
#include "palettes/custom/tear_off_menu.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "palettes/windows/typed_entry.h"
#include "platform/controls/menu_strips.h"
#include "shell/commands/commands.h"
#include "shell/commands/menu_commands.h"

#include <algorithm>
#include <utility>

namespace canvora {

// The click functions call this as their last step, because a command may change the page, and the
// control can't be counted on afterwards.
void run_control_command(PaletteObject& control, uint16_t modifiers)
{
    run_command_by_name(std::string(control.command), {{}, modifiers, &control});
}

void set_pressed_look(PaletteObject& control, bool pressed)
{
    // Mouse loops call this on every turn, so an unchanged state must not redraw. A change is
    // painted at once, since such a loop doesn't get back to the event loop meanwhile.
    if (std::exchange(control.pressed, pressed) == pressed)
        return;
    invalidate_control(control);
    repaint_palettes();
}

// Shows the control pressed, and without its shadow, while the pointer is over it. Returns true if
// the button was released there.
static bool track_press(PaletteObject& control)
{
    const bool raised = control.raised;
    bool inside = true;
    const auto show = [&](bool pressed) {
        // Set ahead of the look, which repaints the control. The shadow returns only if the
        // control had one before the press.
        control.raised = raised && !pressed;
        set_pressed_look(control, pressed);
    };
    // The control is shown pressed before the button is tested, so a very short click is visible
    // too. The pointer is read once more after the release, and that last position decides the
    // result.
    for (bool down = true; down;) {
        show(inside);
        down = mtb_still_down();
        Point pointer;
        mtb_get_mouse(pointer);
        inside = mtb_point_in_rect(pointer, control.bounds) || mtb_point_in_rect(pointer, control.hit_bounds);
    }
    show(false);
    return inside;
}

static bool picture_toggle_click(PaletteObject& toggle, Event& event)
{
    if (track_press(toggle)) {
        toggle.on = !toggle.on;
        // Without a picture for the on state, the shadow shows it: raised is off, flat is on. This
        // has to follow track_press, which puts the old shadow back.
        if (!toggle.pictures[on_overlay])
            toggle.raised = !toggle.on;
        invalidate_control(toggle);
        run_control_command(toggle, event.modifiers);
    }
    return true;
}

static bool slider_control_click(PaletteObject& control, Event& event)
{
    // In a slider, hit_bounds is the part where a value can be typed. A click there is used up
    // even when no entry can start, so it doesn't move the slider.
    if (mtb_point_in_rect(event.where, control.hit_bounds)) {
        if (control.display != SliderDisplay::none && !dialog_is_open())
            start_slider_entry(control, event);
        return true;
    }
    track_slider(*control.slider, event.where);
    run_control_command(control, event.modifiers);
    return true;
}

static bool popup_control_click(PaletteObject& popup, Event& event)
{
    Point corner = {popup.bounds.top, popup.bounds.left};
    mtb_local_to_global(corner);
    // Menu items count from 1 and `chosen` from 0. With chosen = 2, item 3 is the present one, and
    // picking it again runs no command; item 0 means that nothing was picked.
    const MenuChoice choice = mtb_popup_menu_select(popup.menu.get(), corner.v, corner.h, popup.chosen + 1);
    if (choice.item > 0 && choice.item != popup.chosen + 1) {
        show_popup_item(popup, choice.item - 1);
        run_control_command(popup, event.modifiers);
    }
    return true;
}

// Also for picture buttons.
static bool push_button_click(PaletteObject& button, Event& event)
{
    if (track_press(button))
        run_control_command(button, event.modifiers);
    return true;
}

static void mark_choice_labels(PageContent& page, int tag, int value, bool on)
{
    for (const auto& control : page.objects) {
        // Tag 0 stands for no labels, so it must not match the controls that have no tag.
        if (tag == 0 || control->link_tag != tag)
            continue;
        control->flags = on ? control->flags | control_marked : control->flags & ~control_marked;
        // A color fill also gets the place of its split, which is -1 while it is unmarked.
        if (control->kind == ControlKind::color_fill)
            control->split = to_coordinate(on ? value : -1);
        invalidate_control(*control);
    }
}

static bool choice_control_click(PaletteObject& choice, Event& event)
{
    constexpr int slop = 4;
    const Rect knob = choice_knob_rect(choice, choice.chosen);
    Rect reach = knob;
    mtb_inset_rect(reach, -slop, -slop);
    // Fewer than two positions would make the step below divide by zero. A click away from the
    // knob is left to the control beneath.
    if (choice.positions < 2 || !mtb_point_in_rect(event.where, reach))
        return false;
    const int first_top = choice_knob_rect(choice, 0).top, last_top = choice_knob_rect(choice, choice.positions - 1).top;
    // Knob tops from 10 to 70 with 4 positions give a step of 20. The lower limit of 1 keeps the
    // division in the loop valid when the positions lie closer than a pixel.
    const int step = std::max(1, (last_top - first_top) / (choice.positions - 1));
    const int middle = (knob.left + knob.right) / 2;
    const auto mark_label = [&](int position, bool on) {
        if (choice.first_label_tag)
            mark_choice_labels(page_of(choice), choice.first_label_tag + position, middle, on);
    };
    int position = choice.chosen;
    mark_choice_labels(page_of(choice), choice.marker_tag, -1, true);
    mark_label(position, true);
    choice.dragging = true;
    for (bool down = true; down;) {
        down = mtb_still_down();
        Point pointer;
        mtb_get_mouse(pointer);
        // Measured from the knob as it was at the press, so the point that was grabbed stays under
        // the pointer, and the knob stops at both ends.
        const int top = std::max(first_top, std::min(knob.top + pointer.v - event.where.v, last_top));
        // Half a step is added to round to the nearest: 35 below the first top with a step of 20
        // gives 45 / 20 = 2. A step that was rounded down can lead too far, as with 5 positions
        // over 7 pixels, where the step is 1 and the end gives 7; hence the limit.
        const int nearest = std::min((top - first_top + step / 2) / step, choice.positions - 1);
        if (nearest != position) {
            // The exchange hands over the old position, so the old label is unmarked before the
            // new one is marked.
            mark_label(std::exchange(position, nearest), false);
            mark_label(position, true);
        }
        if (std::exchange(choice.drag_offset, int16_t(top - knob.top)) != top - knob.top)
            invalidate_control(choice);
        repaint_palettes();
    }
    choice.dragging = false;
    choice.drag_offset = 0;
    mark_choice_labels(page_of(choice), choice.marker_tag, -1, false);
    mark_label(position, false);
    invalidate_control(choice);
    // `chosen` keeps its old value during the drag, so a knob let go where it began runs no
    // command.
    if (std::exchange(choice.chosen, int16_t(position)) != position)
        run_control_command(choice, event.modifiers);
    return true;
}

static bool check_box_click(PaletteObject& box, Event& event)
{
    if (track_press(box)) {
        box.on = !box.on;
        invalidate_control(box);
        run_control_command(box, event.modifiers);
    }
    return true;
}

static bool radio_button_click(PaletteObject& button, Event& event)
{
    RadioButtonGroup* group = button.group;
    // A button without a group takes the click but changes nothing.
    if (!track_press(button) || !group)
        return true;
    button.on = true;
    invalidate_control(button);
    // Items count from the group's first button: with first_item 12, button 14 is item 2. Pressing
    // the current one again runs no command.
    if (const int item = button.item_number - group->first_item; item != group->current_item) {
        select_radio_item(*group, item);
        run_control_command(button, event.modifiers);
    }
    return true;
}

static bool menu_strip_click(PaletteObject& strip, Event& event)
{
    PaletteRecord& palette = *strip.palette;
    const Point origin = palette.window->origin;
    std::vector<StripTitle> titles;
    for (size_t i = 0; i < strip.menu_ids.size(); ++i) {
        Rect cell = strip_title_rect(strip, int(i));
        // The menus are followed in global coordinates, while the strip's cells are local to the
        // window.
        offset_rect(cell, origin.h, origin.v);
        if (Menu* menu = mtb_get_menu_handle(strip.menu_ids[i]))
            titles.push_back({menu, cell});
    }
    if (titles.empty())
        return false;
    const auto highlight = [&](const Menu* open) {
        // Inverting twice would cancel out, so the strip is first painted plain, which also clears
        // the title inverted before. A null menu leaves it plain.
        invalidate_control(strip);
        repaint_palettes();
        const PortScope port(palette.window);
        if (open)
            mtb_invert_rect(strip_title_rect(strip, int(std::ranges::find(strip.menu_ids, open->id) - strip.menu_ids.begin())));
    };
    Point press = event.where;
    mtb_local_to_global(press);
    const MenuChoice choice = menu_strip_select(titles, press, highlight);
    constexpr uint16_t tear_off = command_key | shift_key;
    // Both keys must be down to tear a menu off; with one of them the choice runs as usual.
    // Captured choices go the usual way whatever the keys.
    if ((event.modifiers & tear_off) != tear_off || menu_choices_are_captured())
        do_menu_command(choice, event.modifiers, &strip);
    else if (choice.menu)
        run_tear_off_menu(choice);
    return true;
}

// Push buttons depend on menus_modal instead of on an open dialog, and a menu strip is let through
// while choices are captured. Icon buttons are refused just in custom palettes, and there by the
// palette they came from.
bool is_refused_in_dialog(const PaletteObject& control)
{
    // These run any command, which could take away what the dialog is about.
    const bool asking = dialog_is_open() && !menu_choices_are_captured();
    if (control.kind == ControlKind::push_button)
        return menus_modal();
    if (control.kind == ControlKind::menu_strip)
        return asking;
    const int source = control.source_palette_id;
    return control.kind == ControlKind::icon_button && control.palette->is_custom && dialog_is_open() &&
           (source == 0 || source == tools_palette || source == objects_palette);
}

// Null when the control takes no click now.
static ControlClick click_proc_of(const PaletteObject& control)
{
    using enum ControlKind;
    if (control.disabled || is_refused_in_dialog(control))
        return nullptr;
    // While menu choices are captured, icon buttons, popups and push buttons take no click, but
    // picture buttons still do. Picture areas, lists and scroll bars need procedures of their own.
    const bool captured = menu_choices_are_captured(), named = control.has_procedures;
    switch (control.kind) {
    case color_picker: return color_picker_click_proc(control);
    case icon_button: return captured ? nullptr : icon_button_click;
    case picture_toggle: return picture_toggle_click;
    case picture_area: return named ? picture_area_click_proc(control) : nullptr;
    case slider: return slider_control_click;
    case popup: return captured ? nullptr : popup_control_click;
    case push_button: return captured ? nullptr : push_button_click;
    case picture_button: return push_button_click;
    case list: return named ? list_click_proc(control) : nullptr;
    case scroll_bar: return named ? scroll_bar_click_proc(control) : nullptr;
    case choice_control: return choice_control_click;
    case check_box: return check_box_click;
    case radio_button: return radio_button_click;
    case menu_strip: return menu_strip_click;
    case numeric_field: return numeric_field_click;
    default: return nullptr;
    }
}

// From the top down: the palette's own controls, then those of its page.
static std::vector<PaletteObject*> controls_at(const PaletteRecord& palette, Point local)
{
    std::vector<PaletteObject*> found;
    for (const PageContent* page : {static_cast<const PageContent*>(&palette),
                                    static_cast<const PageContent*>(palette.current_state)}) {
        // Later objects lie above earlier ones, so the loop runs backwards. A palette without a
        // current page counts as having 0 objects there.
        for (size_t i = page ? page->objects.size() : 0; i-- > 0;) {
            PaletteObject& control = *page->objects[i];
            // Of the controls that share a stack, the current member alone can be clicked.
            const bool covered = control.scrolled_out || (control.stack && control.stack->current_member != &control);
            if (control.flags & control_takes_clicks && !covered &&
                (mtb_point_in_rect(local, control.bounds) || mtb_point_in_rect(local, control.hit_bounds)))
                found.push_back(&control);
        }
    }
    return found;
}

PaletteObject* clickable_control_at(const PaletteRecord& palette, Point local)
{
    const std::vector<PaletteObject*> controls = controls_at(palette, local);
    // This is the topmost control, even if it is disabled and would refuse the click.
    return controls.empty() ? nullptr : controls.front();
}

bool click_palette_controls(PaletteRecord& palette, Event& event)
{
    // The entry's command may change the page, so it runs before the controls are looked for.
    if (const PaletteObject* typed = pending_text_control()) {
        // A click inside the entry leaves it open. For a slider that is the value's part only, so
        // a press on the rest of it stores the typed value before the drag begins.
        const bool in_entry = typed == clickable_control_at(palette, event.where) &&
                              (typed->kind != ControlKind::slider || mtb_point_in_rect(event.where, typed->hit_bounds));
        if (!in_entry)
            commit_pending_text_entry();
        // The entry's command may have left another port set, and the mouse is read in the
        // coordinates of the current one.
        mtb_set_port(palette.window);
    }
    if (palette.is_custom && edit_custom_palette(palette, event))
        return true;
    // The list holds plain pointers, which a command can make stale by changing the page. The
    // functions above return true once they have run one, and that ends the loop.
    for (PaletteObject* control : controls_at(palette, event.where)) {
        const ControlClick click = click_proc_of(*control);
        if (click && click(*control, event))
            return true;
    }
    return false;
}

}  // namespace canvora
