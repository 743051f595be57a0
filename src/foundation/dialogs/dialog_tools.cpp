/*
 * Opens dialogs at a computed place on the screen and turns events into item hits, through the
 * toolbox's own loop for modal dialogs and through modeless_dialog_select for the others. The
 * openers build on one another, and the null of a missing resource passes through to the caller.
 * Item numbers count from 1, while a dialog's edit_field counts from 0 and is -1 when no field is
 * active, hence the steps of one between them.
 */
#include "foundation/dialogs/dialog_tools.h"

#include "platform/controls/look.h"
#include "platform/windows/cursors.h"

namespace canvora {

Dialog* open_dialog_at(int16_t id, Window* behind, int percent)
{
    Dialog* dialog = mtb_new_dialog_from_resource(id, behind);
    if (!dialog)
        return nullptr;
    const Rect screen = screen_rect(), port = dialog->port_rect;
    // What the menu bar and the dialog leave of the screen. With 600 free, 25 percent puts 150
    // above the dialog.
    const int free_height = rect_height(screen) - look::menu_bar_height - rect_height(port);
    mtb_move_window(dialog, screen.left + (rect_width(screen) - rect_width(port)) / 2,
                    screen.top + look::menu_bar_height + percent * free_height / 100, false);
    return dialog;
}

Dialog* open_dialog(int16_t id, Window* behind) { return open_dialog_at(id, behind, 50); }

Dialog* show_dialog(int16_t id, Window* behind)
{
    Dialog* dialog = open_dialog(id, behind);
    if (dialog) {
        mtb_init_cursor();
        mtb_show_window(dialog);
    }
    return dialog;
}

bool dialog_key_filter(Dialog* dialog, Event& event, int& item)
{
    return event.kind == key_down && mtb_get_standard_filter()(dialog, event, item);
}

int next_dialog_hit()
{
    int item = 0;
    mtb_modal_dialog(dialog_key_filter, item);
    return item;
}

void toggle_dialog_item(Dialog* dialog, int item)
{
    // Any value but 0 turns into 0, and 0 into 1.
    set_dialog_item_value(dialog, item, !dialog_item_value(dialog, item));
}

void choose_dialog_radio(Dialog* dialog, int first, int last, int chosen)
{
    // Both ends belong to the group. A `chosen` outside it turns every button off.
    for (int item = first; item <= last; ++item)
        set_dialog_item_value(dialog, item, item == chosen);
}

namespace {

// Tries the items in order of number. A disabled item or a control under the mouse ends the
// search; a list or a text field lets it go on to later items at the same spot.
bool click(const Event& event, Dialog* dialog, int& hit)
{
    Point local = event.where;
    mtb_global_to_local(local);
    bool any = false;
    for (int number = 1; number <= dialog_item_count(dialog); ++number) {
        DialogItem& item = dialog_item(dialog, number);
        if (item.is_group || !mtb_point_in_rect(local, item.rect))
            continue;
        if (item.type & item_disabled)
            return any;
        if (item.control) {
            hit = number;
            if (item.control->highlight == control_inactive)
                return any;
            return mtb_track_control(item.control, local, nullptr) != 0;
        }
        if (item.dimmed)
            continue;
        hit = number;
        any = true;
        if (item.list)
            mtb_list_click(local, event.modifiers, *item.list);
        if (item.type & item_edit_text) {
            // Shift extends a selection just within the field that is already active, so this is
            // worked out before select_dialog_text can change edit_field.
            const bool extend = event.modifiers & shift_key && dialog->edit_field == number - 1;
            if (dialog->edit_field != number - 1)
                select_dialog_text(dialog, number, 0);
            mtb_text_edit_click(local, extend, *dialog->edit);
        }
    }
    return any;
}

// The next field that can be typed into, from the first again after the last.
int next_field(Dialog* dialog, int field)
{
    const int count = dialog_item_count(dialog);
    for (int i = 0; i < count; ++i) {
        // Steps around the end: of 5 items, 5 leads to 1 and 2 to 3. The last step comes back to
        // the start, so a lone field finds itself.
        field = field % count + 1;
        const DialogItem& item = dialog_item(dialog, field);
        // The exact comparison also passes over fields that carry the disabled bit.
        if (item.type == item_edit_text && !item.dimmed && !dialog_item_hidden(dialog, field))
            return field;
    }
    return 0;
}

}  // namespace

bool modeless_dialog_select(Event& event, Dialog* dialog, int& item)
{
    // click turns the mouse position into local coordinates, which depend on the current port.
    mtb_set_port(dialog);
    const int field = dialog->edit_field + 1;
    switch (event.kind) {
    case mouse_down: return click(event, dialog, item);
    case key_down:
    case auto_key:
        if (!field)
            return false;
        // Typing counts as a hit of the active field, so the caller can follow the text. A tab
        // reports the field it leads to.
        item = field;
        if (event_character(event) != char_tab) {
            mtb_text_edit_key(event, *dialog->edit);
        } else if (const int next = next_field(dialog, field)) {
            select_dialog_text(dialog, next);
            item = next;
        }
        return true;
    case update_event:
        mtb_begin_update(dialog);
        mtb_draw_dialog(dialog);
        mtb_end_update(dialog);
        return false;
    case activate_event:
        if (field && event.modifiers & active_flag)
            mtb_text_edit_activate(*dialog->edit);
        else if (field)
            mtb_text_edit_deactivate(*dialog->edit);
        return false;
    default:
        if (field)
            mtb_text_edit_idle(*dialog->edit);
        return false;
    }
}

void draw_etched_frame(Dialog* dialog, const Rect& rect, int item)
{
    PortScope port(dialog);
    draw_group_frame(rect, mtb_get_dialog_item_text(dialog, item + 1));
}

}  // namespace canvora
