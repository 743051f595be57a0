/*
 * Brings events to dialogs and runs a dialog until one of its items is hit. mtb_modal_dialog
 * offers each event to the caller's filter, then to standard_filter for Return and Escape, and
 * then to mtb_dialog_event, which passes it on by kind to drawing, clicks, keys, wheel or caret.
 * The click and key handlers return the number of the item hit, or 0, and a hit ends the modal
 * call. Items count from 1 but edit_field from 0, hence the + 1 where one becomes the other.
 */
#include "platform/base/time.h"
#include "platform/controls/control_drawing.h"
#include "platform/dialogs/dialog_focus.h"
#include "platform/windows/wheel.h"

namespace canvora {

// Gets what the dialog doesn't use itself, such as events of other windows and presses between the
// items. It may be null; mtb_modal_dialog then only answers updates.
void (*other_events)(Event& event, Dialog* dialog);
// How long a button pressed by key stays down, so that the press can be seen.
uint32_t press_ticks = 8;

// The dialog in front of all others; palettes may float above it.
static Dialog* front_dialog()
{
    for (Window* window : window_list()) {
        if (window->visible && window->kind == dialog_kind && !window->floating)
            return static_cast<Dialog*>(window);
    }
    return nullptr;
}

// False means that nothing was pressed: the item is no push button, or it is hidden or inactive.
// Callers then report no hit.
bool press_dialog_button(Dialog* dialog, int item)
{
    Control* button = dialog_item(dialog, item).control;
    if (!button || button->proc != push_button_proc || !button->visible || button->highlight == control_inactive)
        return false;
    mtb_highlight_control(button, in_button);
    Event none;                         // a key pressed meanwhile belongs to what comes next
    mtb_wait_next_event(0, none, press_ticks, nullptr);
    mtb_highlight_control(button, no_part);
    return true;
}

static bool standard_filter(Dialog* dialog, Event& event, int& item)
{
    if (event.kind != key_down)
        return false;
    const char32_t c = event_character(event);
    if (c == char_escape || (c == '.' && event.modifiers & command_key)) {
        item = dialog->cancel_item;
        // When the button can't be pressed, `item` is set but the key goes on to the dialog;
        // mtb_dialog_event puts `item` back to 0 first.
        return press_dialog_button(dialog, item);
    }
    if (c != char_return && c != char_enter)
        return false;
    // In a field of several lines Return types a line end. Enter, or Return with Command, still
    // presses the button.
    const bool in_paragraph = dialog->edit_field >= 0 && !dialog->edit->one_line;
    if (in_paragraph && c == char_return && !(event.modifiers & command_key))
        return false;
    // A focused push button goes before the default one. With no focus this asks for item 0, so
    // dialog_item must give an item without a control for that number.
    const Control* focused = dialog_item(dialog, dialog->focus_item).control;
    item = focused && focused->proc == push_button_proc ? dialog->focus_item : dialog->default_item;
    return press_dialog_button(dialog, item);
}

DialogFilter mtb_get_standard_filter() { return standard_filter; }

// Keys

// The next choice of a popup that can be chosen, or the same.
static int next_choice(const Menu& menu, int value, int step)
{
    // Skips disabled entries and "-" dividers. Running off either end, or a key that is no arrow
    // and gives step 0, keeps the old value.
    for (int item = value + step; step && item >= 1 && item <= mtb_count_menu_items(&menu); item += step) {
        if (mtb_is_menu_item_enabled(&menu, item) && mtb_get_menu_item_text(&menu, item) != "-")
            return item;
    }
    return value;
}

static int arrow_step(char32_t c)
{
    return c == char_down || c == char_right ? 1 : c == char_up || c == char_left ? -1 : 0;
}

static bool popup_key(Control& popup, char32_t c)
{
    if (c == ' ')
        return choose_in_popup(&popup);
    const int32_t old_value = popup.value;
    if (popup.menu)
        mtb_set_control_value(&popup, next_choice(*popup.menu, popup.value, arrow_step(c)));
    // An arrow at the last choice changes nothing and so is no hit.
    return popup.value != old_value;
}

// Moves to the next radio button that can be chosen, and returns it.
static int radio_key(Dialog* dialog, char32_t c)
{
    const int step = arrow_step(c);
    const ItemRun run = radio_run(dialog, dialog->focus_item);
    // Stays inside the run and doesn't wrap. No value is set here: the focus moves and the button
    // is reported as hit. Space reports the focused button itself.
    for (int item = dialog->focus_item + step; step && item >= run.first && item <= run.last; item += step) {
        const Control* button = dialog_item(dialog, item).control;
        if (button->visible && button->highlight != control_inactive) {
            set_dialog_focus(dialog, item);
            return item;
        }
    }
    return c == ' ' ? dialog->focus_item : 0;
}

// Returns the item hit, or 0.
static int focused_item_key(Dialog* dialog, const Event& event)
{
    const int number = dialog->focus_item;
    DialogItem& item = dialog_item(dialog, number);
    const char32_t c = event_character(event);
    if (item.list) {
        const int old_row = item.list->selected;
        // An earlier double click must not seem to belong to this key.
        item.list->double_clicked = false;
        return list_key(event, *item.list) && item.list->selected != old_row ? number : 0;
    }
    // A key function decides by its result whether the key counts as a hit, as arrow_key of the
    // color dialog does.
    if (item.key)
        return item.key(dialog, number, event) ? number : 0;
    if (!item.control)
        return 0;
    switch (item.control->proc) {
    case popup_proc: return popup_key(*item.control, c) ? number : 0;
    case radio_button_proc: return radio_key(dialog, c);
    case check_box_proc: return c == ' ' ? number : 0;
    default: return c == ' ' && press_dialog_button(dialog, number) ? number : 0;
    }
}

static int dialog_key(Dialog* dialog, const Event& event)
{
    if (event_character(event) == char_tab) {
        move_dialog_focus(dialog, event.modifiers & shift_key ? -1 : 1);
        return 0;
    }
    if (dialog->edit_field < 0)
        return focused_item_key(dialog, event);
    // The texts are compared because the key function only tells whether the key meant something.
    // Moving the caret is no hit; typing a letter is.
    const std::string old_text = dialog->edit->text;
    dialog->edit->max_bytes = dialog_item(dialog, dialog->edit_field + 1).max_bytes;    // it may be new since the focus came
    mtb_text_edit_key(event, *dialog->edit);
    return dialog->edit->text != old_text ? dialog->edit_field + 1 : 0;
}

// Mouse

// Of overlapping items the later one; frames are behind all.
static int item_at(Dialog* dialog, Point local)
{
    for (int item = dialog_item_count(dialog); item > 0; --item) {
        const DialogItem& row = dialog_item(dialog, item);
        if (!row.is_group && !(row.type & item_disabled) && mtb_point_in_rect(local, row.rect))
            return item;
    }
    return 0;
}

static void select_field_beside(Dialog* dialog, const Rect& label)
{
    constexpr int reach = 16;
    // Probes one point 16 to the right of the label, at half its height: a label from 40 to 56
    // that ends at 80 gives v 48, h 96. A field that starts farther away isn't found.
    const int number = item_at(dialog, {int16_t((label.top + label.bottom) / 2), int16_t(label.right + reach)});
    if (const DialogItem& item = dialog_item(dialog, number); item.type & item_edit_text && !item.dimmed)
        select_dialog_text(dialog, number);
}

static int content_click(Dialog* dialog, const Event& event)
{
    PortScope port(dialog);
    Point local = event.where;
    mtb_global_to_local(local);
    const int number = item_at(dialog, local);
    DialogItem& item = dialog_item(dialog, number);
    // The control decides first, so the checks below are for items without one. A press that
    // tracking gives up on is no hit.
    if (item.control)
        return mtb_track_control(item.control, local, nullptr) ? number : 0;
    if (item.dimmed)
        return 0;
    if (item.click)
        return item.click(dialog, number, local) ? number : 0;
    if (item.list) {
        const int old_row = item.list->selected;
        set_dialog_focus(dialog, number);
        const bool twice = mtb_list_click(local, event.modifiers, *item.list);
        // A click on the row already chosen is a hit only as a double click.
        return twice || item.list->selected != old_row ? number : 0;
    }
    if (item.type == item_static_text)
        select_field_beside(dialog, item.rect);
    if (item.type & item_edit_text) {
        // Asked before the focus moves. In a field that only now gets it, the caret stands at the
        // end of the text, and Shift would select from there.
        const bool extend = event.modifiers & shift_key && has_focus(dialog, number);
        set_dialog_focus(dialog, number);
        mtb_text_edit_click(local, extend, *dialog->edit);
    }
    // Texts and fields are reported even when nothing changed, so a caller has to expect numbers
    // that aren't buttons. A press beside all items gives 0.
    return number;
}

static int dialog_click(Dialog* dialog, const Event& event)
{
    Window* hit = nullptr;
    switch (mtb_find_window(event.where, hit)) {
    case in_drag: mtb_drag_window(dialog, event.where, screen_rect()); return 0;
    // The close box counts as the cancel item, but only when the press is also released on it.
    case in_go_away: return mtb_track_go_away(dialog, event.where) ? dialog->cancel_item : 0;
    case in_content: return content_click(dialog, event);
    default: return 0;
    }
}

// A press inside the dialog that belongs to none of its items.
static bool is_free_click(Dialog* dialog, const Event& event)
{
    Window* hit = nullptr;
    if (event.kind != mouse_down || mtb_find_window(event.where, hit) != in_content || hit != dialog)
        return false;
    PortScope port(dialog);
    Point local = event.where;
    mtb_global_to_local(local);
    // mtb_modal_dialog treats such a press as not the dialog's own, which lets other_events have
    // it.
    return item_at(dialog, local) == 0;
}

static void dialog_wheel(Dialog* dialog, const Event& event)
{
    constexpr int lines_in_notch = 3;
    // Kept from one event to the next, and shared by all dialogs, so that small turns can add up
    // to a line.
    static int turned = 0;
    PortScope port(dialog);
    Point local = event.where;
    mtb_global_to_local(local);
    const int lines = whole_notches(turned, -event.wheel_v * lines_in_notch);
    if (ListBox* list = dialog_item(dialog, item_at(dialog, local)).list.get())
        scroll_list(*list, lines);
}

// Events

static Window* clicked_window(const Event& event)
{
    Window* window = nullptr;
    mtb_find_window(event.where, window);
    return window;
}

static bool is_idle(const Event& event) { return event.kind == null_event || event.kind == os_event; }

static Dialog* dialog_of(const Event& event)
{
    // These name their own window, which may be a dialog behind the front one.
    if (event.kind == update_event || event.kind == activate_event)
        return event.window && event.window->kind == dialog_kind ? static_cast<Dialog*>(event.window) : nullptr;
    Dialog* front = front_dialog();
    // Presses and wheel turns count only when the pointer is over the front dialog, while keys and
    // idle time go to it wherever the pointer is.
    if (event.kind == mouse_down || event.kind == wheel_event)
        return front && clicked_window(event) == front ? front : nullptr;
    const bool for_front = event.kind == key_down || event.kind == auto_key || is_idle(event);
    return for_front ? front : nullptr;
}

bool mtb_is_dialog_event(const Event& event) { return dialog_of(event) != nullptr; }

// True only when an item was hit. False may also mean that the event was used up, for example by
// drawing or by moving the caret. `dialog` is set in both cases.
bool mtb_dialog_event(Event& event, Dialog*& dialog, int& item)
{
    item = 0;
    dialog = dialog_of(event);
    if (!dialog)
        return false;
    switch (event.kind) {
    case update_event:
        mtb_begin_update(dialog);
        mtb_draw_dialog(dialog);
        mtb_end_update(dialog);
        break;
    case activate_event:
        // Only a field being typed into changes when its window comes to the front or leaves it.
        if (dialog->edit_field >= 0) {
            if (event.modifiers & active_flag)
                mtb_text_edit_activate(*dialog->edit);
            else
                mtb_text_edit_deactivate(*dialog->edit);
        }
        break;
    case mouse_down: item = dialog_click(dialog, event); break;
    case wheel_event: dialog_wheel(dialog, event); break;
    case key_down:
    case auto_key: item = dialog_key(dialog, event); break;
    default:
        // Reached by idle events, which keep the caret blinking.
        if (dialog->edit_field >= 0)
            mtb_text_edit_idle(*dialog->edit);
        break;
    }
    return item != 0;
}

void mtb_modal_dialog(DialogFilter filter, int& item)
{
    item = 0;
    // Found once: the call stays with this dialog even if another one comes to the front
    // meanwhile. Without a visible dialog it returns at once with item 0.
    Dialog* dialog = front_dialog();
    Event event;
    while (dialog && !quit_requested) {
        Region here;                    // each move of the pointer may need another cursor
        mtb_set_rect_region(here, event.where.h, event.where.v, event.where.h + 1, event.where.v + 1);
        // Waits at most half a blink, so that idle events come often enough for the caret.
        mtb_wait_next_event(every_event, event, mtb_get_caret_time() / 2, &here);
        // The caller's filter comes first and can change the event or take it. When it returns
        // true, the call ends with the item it set.
        if ((filter && filter(dialog, event, item)) || standard_filter(dialog, event, item))
            return;
        Dialog* hit = nullptr;
        const bool own = mtb_is_dialog_event(event) && !is_free_click(dialog, event);
        // mtb_dialog_event may have served another dialog, such as one behind that needs drawing.
        // A hit there doesn't end this call.
        if (own && mtb_dialog_event(event, hit, item) && hit == dialog)
            return;
        // Idle time belongs to both, and the dialog that comes to the front concerns all windows.
        if (other_events && (!own || is_idle(event) || event.kind == activate_event)) {
            other_events(event, dialog);
        } else if (!own && event.kind == update_event && event.window) {
            // Nothing is drawn between the two calls; they mark the update as answered, so that
            // the same event doesn't keep coming back.
            mtb_begin_update(event.window);
            mtb_end_update(event.window);
        }
        // Clears a number left by standard_filter, by the caller's filter or by a hit in another
        // dialog, so that it can't be returned when the program quits.
        item = 0;
    }
}

}  // namespace canvora
