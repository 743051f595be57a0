/*
 * Moves the keyboard focus between the items of a dialog. Either edit_field, counted from 0 with
 * -1 for none, names a text field, or focus_item, counted from 1 with 0 for none, names another
 * item; drop_focus clears both before set_dialog_focus sets one. The fields share the dialog's one
 * TextEdit, so a text is copied in when its field gets the focus and back to the item when it
 * loses it. Tab follows tab_order, which is worked out anew at each step, so hidden or dimmed
 * items drop out by themselves.
 */
#include "platform/dialogs/dialog_focus.h"

#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"

#include <algorithm>
#include <vector>

namespace canvora {

// The range is checked here because radio_run also asks about the items before the first and after
// the last.
static bool is_radio(const Dialog* dialog, int item)
{
    return item >= 1 && item <= dialog_item_count(dialog)
        && (dialog->items[size_t(item - 1)].type & ~item_disabled) == item_radio_button;
}

// Widens in both directions until an item is no radio button. If 4 to 6 are radio buttons and 7 is
// a text, item 5 gives 4 to 6; any other item between two groups keeps them apart.
ItemRun radio_run(const Dialog* dialog, int item)
{
    ItemRun run = {item, item};
    while (is_radio(dialog, run.first - 1))
        --run.first;
    while (is_radio(dialog, run.last + 1))
        ++run.last;
    return run;
}

// Of radio buttons the chosen one is a stop for the Tab key, or the first when none is.
static bool radio_stops(Dialog* dialog, int item)
{
    if (dialog_item_value(dialog, item))
        return true;
    const ItemRun run = radio_run(dialog, item);
    for (int other = run.first; other <= run.last; ++other) {
        if (dialog_item_value(dialog, other))
            return false;
    }
    return item == run.first;
}

static bool takes_focus(Dialog* dialog, int number)
{
    const DialogItem& item = dialog_item(dialog, number);
    if (dialog_item_hidden(dialog, number) || item.dimmed)
        return false;
    // An item with a control is judged by the control alone. Scroll bars are no stop, and a group
    // of radio buttons is a single one.
    if (item.control)
        return item.control->highlight != control_inactive && item.control->proc != scroll_bar_proc
            && (!is_radio(dialog, number) || radio_stops(dialog, number));
    return item.type & item_edit_text || item.list || item.key;
}

bool has_focus(const Dialog* dialog, int item)
{
    return item > 0 && (dialog->focus_item == item || dialog->edit_field == item - 1);
}

void place_field_text(const DialogItem& field, TextEdit& edit)
{
    const Rect& r = field.rect;
    edit.view = make_rect(r.top + 1, r.left + 1, r.bottom - 1, r.right - 1);
    // Low fields get their text centered as 16 units high: a height of 20 leaves 2 above. From 22
    // on it is 3.
    const int above = rect_height(r) < 22 ? (rect_height(r) - 16) / 2 : 3;
    edit.dest = make_rect(r.top + above, r.left + 6, r.bottom - 3, r.right - 6);
    edit.one_line = !field.several_lines;
    edit.max_bytes = field.max_bytes;
    edit.fore = field.dimmed ? look::dim : look::black;
    edit.back = field.dimmed ? look::panel : look::field;
}

static void drop_focus(Dialog* dialog)
{
    const int old = dialog->edit_field >= 0 ? dialog->edit_field + 1 : dialog->focus_item;
    if (old == 0)
        return;
    DialogItem& item = dialog_item(dialog, old);
    if (dialog->edit_field >= 0) {
        // Must come before the next field is set up, which overwrites the shared TextEdit.
        item.text = dialog->edit->text;
        dialog->edit->active = false;
    }
    // Cleared before the item is drawn, so that has_focus no longer names it by then.
    dialog->edit_field = -1;
    dialog->focus_item = 0;
    if (item.control) {
        set_control_focus(item.control, false);
        return;
    }
    if (item.list)
        item.list->focused = false;
    if (!dialog->visible)
        return;
    PortScope port(dialog);
    fill_around(item.rect, 2, dialog->back);
    draw_dialog_item(dialog, old);
}

void set_dialog_focus(Dialog* dialog, int number)
{
    // A field that already has the focus keeps its caret and selection, which setting its text
    // again would lose.
    if (has_focus(dialog, number))
        return;
    drop_focus(dialog);
    if (number == 0)
        return;
    DialogItem& item = dialog_item(dialog, number);
    if (item.type & item_edit_text) {
        dialog->edit_field = number - 1;
        TextEdit& edit = *dialog->edit;
        edit.port = nullptr;            // draws once, below
        place_field_text(item, edit);
        mtb_text_edit_set_text(item.text, edit);
        // Set while there is still no port, so that the field first shows with its caret in the
        // single drawing at the end.
        edit.active = edit.caret_shown = true;
        edit.port = dialog;
    } else {
        dialog->focus_item = number;
        if (item.list)
            item.list->focused = true;
        if (item.control) {
            set_control_focus(item.control, true);
            return;
        }
    }
    if (dialog->visible)
        draw_dialog_item(dialog, number);
}

// What the Tab key visits: fields first, then the rest, each in the order of the screen.
static std::vector<int> tab_order(Dialog* dialog)
{
    constexpr int same_row = 11;        // parts of one row may stand a little higher or lower
    std::vector<int> order;
    for (int item = 1; item <= dialog_item_count(dialog); ++item) {
        if (takes_focus(dialog, item))
            order.push_back(item);
    }
    const auto top = [&](int item) { return dialog_item(dialog, item).rect.top; };
    const auto left = [&](int item) { return dialog_item(dialog, item).rect.left; };
    std::ranges::stable_sort(order, {}, top);
    // A row is measured from its highest item: with tops of 40, 44 and 60, the first two share a
    // row, because 44 is below 40 + 11, and 60 starts the next.
    for (auto row = order.begin(); row != order.end();) {
        const auto end = std::find_if(row, order.end(), [&](int item) { return top(item) >= top(*row) + same_row; });
        std::ranges::stable_sort(row, end, {}, left);
        row = end;
    }
    // Stable, so fields and other items each keep the order just found.
    std::ranges::stable_partition(order, [&](int item) { return bool(dialog_item(dialog, item).type & item_edit_text); });
    return order;
}

void focus_first_item(Dialog* dialog)
{
    const std::vector<int> order = tab_order(dialog);
    const auto is_list = [&](int item) { return dialog_item(dialog, item).list != nullptr; };
    if (!order.empty() && dialog_item(dialog, order.front()).type & item_edit_text)
        select_dialog_text(dialog, order.front());
    else if (const auto list = std::ranges::find_if(order, is_list); list != order.end())
        set_dialog_focus(dialog, *list);
}

void move_dialog_focus(Dialog* dialog, int step)
{
    const std::vector<int> order = tab_order(dialog);
    const int count = int(order.size());
    if (count == 0)
        return set_dialog_focus(dialog, 0);
    const int old = dialog->edit_field >= 0 ? dialog->edit_field + 1 : dialog->focus_item;
    const auto place = std::ranges::find(order, old);
    // When nothing in the order has the focus, stepping on starts before the first and stepping
    // back starts behind the last. With 3 stops that gives (-1 + 1 + 3) % 3 = 0 and (3 - 1 + 3) %
    // 3 = 2; from the last, (2 + 1 + 3) % 3 wraps to 0.
    const int from = place != order.end() ? int(place - order.begin()) : step > 0 ? -1 : count;
    const int item = order[size_t((from + step + count) % count)];
    set_dialog_focus(dialog, item);
    if (dialog->edit_field >= 0)
        select_dialog_text(dialog, item);
}

void select_dialog_text(Dialog* dialog, int item, int end)
{
    if (!(dialog_item(dialog, item).type & item_edit_text))
        return;
    set_dialog_focus(dialog, item);
    // Without a port the selection is set but not drawn, as the window doesn't show yet. The port
    // is put back below.
    if (!dialog->visible)
        dialog->edit->port = nullptr;
    mtb_text_edit_set_select(0, end, *dialog->edit);
    dialog->edit->port = dialog;
}

}  // namespace canvora
