#include "selection/tools/rectangle_dialog.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "picture/document/picture.h"
#include "platform/files/resources.h"
#include "selection/tools/rectangle_selection.h"
#include "shell/commands/commands.h"

namespace canvora {

namespace {

constexpr int16_t rectangle_dialog = 150, rectangle_outside_alert = 140;
constexpr int height_text = 268, width_text = 269, bottom_text = 270, right_text = 271;

enum Item {
    ok = 1, cancel,
    top, left, down, across,            // fields; the last two hold the size or the far corner
    by_size, by_corner,
    down_label, across_label, top_label, left_label,
};

int number_in(Dialog* dialog, int field)
{
    int16_t value = 0;
    get_item_short(dialog, field, value);
    return value;
}

Rect typed_rect(Dialog* dialog)
{
    const int y = number_in(dialog, top), x = number_in(dialog, left);
    const bool sized = dialog_item_value(dialog, by_size);
    return make_rect(y, x, number_in(dialog, down) + (sized ? y : 0), number_in(dialog, across) + (sized ? x : 0));
}

void show_rect(Dialog* dialog, const Rect& rect, bool sized)
{
    choose_dialog_radio(dialog, by_size, by_corner, sized ? by_size : by_corner);
    mtb_set_dialog_item_text(dialog, down_label, mtb_get_indexed_string(general_strings, sized ? height_text : bottom_text));
    mtb_set_dialog_item_text(dialog, across_label, mtb_get_indexed_string(general_strings, sized ? width_text : right_text));
    set_item_text_int(dialog, top, rect.top);
    set_item_text_int(dialog, left, rect.left);
    set_item_text_int(dialog, down, sized ? rect_height(rect) : rect.bottom);
    set_item_text_int(dialog, across, sized ? rect_width(rect) : rect.right);
}

// Tells the user if not.
bool rect_is_accepted(Dialog* dialog, const Picture& document)
{
    const int largest = std::max({10000, document.height, document.width});
    for (const int field : {top, left, down, across}) {
        if (int16_t value; !get_item_short(dialog, field, value, 0, largest))
            return false;
    }
    const Rect rect = typed_rect(dialog);
    if (!mtb_empty_rect(rect) && rect.bottom <= document.height && rect.right <= document.width)
        return true;
    mtb_set_param_text(std::to_string(document.width), std::to_string(document.height));
    show_stop_alert(rectangle_outside_alert);
    return false;
}

void run_edit_rectangle(const CommandArgs&)
{
    const Selection selection = query_selection(current_picture);
    if (!selection.unmasked || selection.floating)
        return;
    if (Rect rect = current_picture->selection.target_rect; edit_rectangle_dialog(*current_picture, rect))
        finish_rectangle_selection(rect, CombineMode::replace);
}

}  // namespace

bool edit_rectangle_dialog(const Picture& document, Rect& rect)
{
    Dialog* dialog = open_dialog(rectangle_dialog);
    if (!dialog)
        return false;
    show_rect(dialog, rect, true);
    select_dialog_text(dialog, top);
    mtb_show_window(dialog);
    int item = 0;
    do {
        item = next_dialog_hit();
        if (item == by_size || item == by_corner) {
            show_rect(dialog, typed_rect(dialog), item == by_size);
        } else if (item >= down_label && item <= left_label) {
            constexpr Item fields[] = {down, across, top, left};
            select_dialog_text(dialog, fields[item - down_label]);
        }
    } while (item != 0 && item != cancel && (item != ok || !rect_is_accepted(dialog, document)));
    if (item == ok)
        rect = typed_rect(dialog);
    mtb_dispose_dialog(dialog);
    return item == ok;
}

void register_rectangle_dialog()
{
    static constexpr Command commands[] = {{"Edit Rectangular Selection", run_edit_rectangle}};
    register_commands(commands);
}

}  // namespace canvora
