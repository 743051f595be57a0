/*
 * Builds dialogs from their plans and then reads, changes and draws their items by number. A plan
 * is read, its texts are filled in, its parts are placed, and each numbered part becomes an item
 * of a window that is still invisible. Items count from 1 while their list and edit_field count
 * from 0. The field being edited keeps its text in the dialog's one edit record, the others in the
 * item. Changes go through dialog_item and mostly end in redraw_item, which skips hidden items and
 * invisible windows.
 */
#include "platform/dialogs/dialogs.h"

#include "platform/base/bytes.h"
#include "platform/controls/control_drawing.h"
#include "platform/controls/look.h"
#include "platform/dialogs/dialog_focus.h"
#include "platform/dialogs/dialog_plan.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <new>

namespace canvora {

// Hidden items keep their rectangle, shifted this far to the right. The place is thus the only
// mark of being hidden, and showing an item shifts it back.
constexpr int16_t hidden_offset = 16384;

static int16_t control_proc_of(PartKind kind)
{
    return kind == PartKind::check_box      ? check_box_proc
         : kind == PartKind::radio_button   ? radio_button_proc
         : kind == PartKind::popup          ? popup_proc
                                            : push_button_proc;
}

// Leans on the values of PartKind, where the four controls run from 4 to 7 without a gap.
static bool is_control(PartKind kind) { return kind >= PartKind::button && kind <= PartKind::popup; }

static void add_control(Dialog* dialog, DialogItem& item, const DialogPart& part)
{
    const bool toggle = part.kind == PartKind::check_box || part.kind == PartKind::radio_button;
    // Made invisible at first; the flag at the end sets the real state directly, without the call
    // that shows a control.
    item.control = mtb_new_control(dialog, item.rect, part.text, false, 0, 0, toggle ? 2 : 1, control_proc_of(part.kind),
                                   nullptr);
    item.control->highlight = part.flags & part_inactive ? control_inactive : 0;
    if (part.kind == PartKind::popup) {
        item.control->menu = copy_menu_resource(part.resource);
        // Popup values count the menu's items from 1, so the first one is chosen at the start.
        item.control->min = 1;
        mtb_set_control_value(item.control, 1);
    }
    item.control->visible = !(part.flags & part_hidden);
}

static void add_item(Dialog* dialog, const DialogPart& part, const Rect& rect)
{
    if (part.item == 0)
        return;
    const size_t index = size_t(part.item - 1);
    // A group needs one slot more, for its title: item 5 asks for five slots, group 5 for six. The
    // list is not made shorter here, so parts may come in any order of numbers.
    if (dialog->items.size() <= index + 1)
        dialog->items.resize(index + (part.kind == PartKind::group ? 2 : 1));
    // Taken after the resize, which may move all items and would leave an earlier reference
    // dangling.
    DialogItem& item = dialog->items[index];
    // For these kinds the value of PartKind is used as the item type. A label becomes static text,
    // and lists, groups and other kinds become user items.
    item.type = is_control(part.kind) || part.kind == PartKind::edit || part.kind == PartKind::icon
                        || part.kind == PartKind::picture || part.kind == PartKind::text
                    ? uint8_t(part.kind)
                : part.kind == PartKind::label ? uint8_t(item_static_text)
                                               : uint8_t(item_user);
    item.rect = rect;
    item.text = part.text;
    item.resource = part.resource;
    item.dimmed = part.flags & part_inactive;
    item.several_lines = part.flags & part_several_lines;
    item.align = part.flags & part_centered        ? TextAlign::center
               : part.kind == PartKind::label      ? TextAlign::right
                                                   : TextAlign::left;
    if (item.several_lines)
        item.max_bytes = 32767;
    if (is_control(part.kind)) {
        add_control(dialog, item, part);
    } else if (part.kind == PartKind::list) {
        item.list = std::make_unique<ListBox>();
        item.list->owner = dialog;
        item.list->rect = rect;
        item.list->enabled = !item.dimmed;
    } else if (part.kind == PartKind::group) {
        item.is_group = true;
        DialogItem& title = dialog->items[index + 1];
        title.type = item_static_text | item_disabled;
        title.text = part.text;
        // The title reaches from 6 above the frame's top to 12 below it, the same 6 that the
        // layout keeps free above a frame.
        title.rect = make_rect(rect.top - 6, rect.left + 6, rect.top + 12, rect.right - 6);
    }
    // This concerns clicks and leaves the look alone; part_inactive is what sets `dimmed`.
    if (part.flags & part_disabled || part.kind == PartKind::group)
        item.type |= item_disabled;
    // Must stay last: the control, the list and the group title above take the unshifted
    // rectangle.
    if (part.flags & part_hidden)
        item.rect.left += hidden_offset, item.rect.right += hidden_offset;
}

Dialog* new_dialog_from_plan(DialogPlan plan, Window* behind)
{
    if (plan.title.ends_with(':'))      // a prompt that serves as the title
        plan.title.pop_back();
    std::vector<Rect> rects;
    {
        // The same font settings as in draw_dialog_item, so that the measured widths fit what is
        // drawn later.
        StyleScope style;
        mtb_text_font(0);
        mtb_text_size(0);
        text_bold(false);
        rects = place_parts(plan);
    }
    const Rect screen = screen_rect();
    // Uses the size that place_parts has just filled in. The height is centered in the space below
    // the menu bar, the width in the whole screen: 300 on a screen of 640 starts at 170.
    const int top = screen.top + look::menu_bar_height + (rect_height(screen) - look::menu_bar_height - plan.height) / 2;
    const int left = screen.left + (rect_width(screen) - plan.width) / 2;
    // The window is made around the Dialog passed in, which is why the result can be cast back. It
    // starts invisible so that nothing shows before the items are there.
    auto* dialog = static_cast<Dialog*>(mtb_new_window(make_rect(top, left, top + plan.height, left + plan.width),
                                                       plan.title, false, plan.proc, behind,
                                                       plan.close_box, nullptr, std::make_unique<Dialog>()));
    if (!dialog)            // else it would look as if the user had cancelled it
        throw std::bad_alloc();
    dialog->kind = dialog_kind;
    dialog->back = look::panel;
    dialog->default_item = plan.default_item;
    dialog->cancel_item = plan.cancel_item;
    for (size_t i = 0; i < plan.parts.size(); ++i)
        add_item(dialog, plan.parts[i], rects[i]);
    for (size_t i = 0; i < plan.parts.size(); ++i) {    // the line over the bottom buttons
        const PartKind kind = plan.parts[i].kind;
        if ((kind == PartKind::buttons || kind == PartKind::line) && !mtb_empty_rect(rects[i]))
            dialog->lines.push_back(rects[i]);
    }
    // A default item outside the list gives the empty item, which has no control, so nothing is
    // marked.
    DialogItem& first = dialog_item(dialog, plan.default_item);
    if (first.control)
        first.control->is_default = true;
    {
        PortScope port(dialog);
        dialog->edit = mtb_text_edit_new({}, {});
    }
    // The items and the edit record must exist before the focus is set, and the window is shown
    // after both.
    focus_first_item(dialog);
    if (plan.visible)
        mtb_show_window(dialog);
    return dialog;
}

// Gives nothing if the resource is missing or cannot be read.
std::optional<DialogPlan> get_dialog_plan(int16_t id)
{
    const Resource* resource = mtb_get_resource_any(type_code("DLOG"), id);
    std::optional<DialogPlan> plan = resource ? read_dialog_plan(resource->data) : std::nullopt;
    if (plan) {
        // Texts are replaced before the layout, so parts get the width of the final text and not
        // of the placeholder.
        plan->title = replace_param_text(plan->title);
        for (DialogPart& part : plan->parts)
            part.text = replace_param_text(part.text);
    }
    return plan;
}

// A missing or unreadable plan gives null, while a window that cannot be made throws.
Dialog* mtb_new_dialog_from_resource(int16_t id, Window* behind)
{
    std::optional<DialogPlan> plan = get_dialog_plan(id);
    return plan ? new_dialog_from_plan(std::move(*plan), behind) : nullptr;
}

void mtb_dispose_dialog(Dialog* dialog)
{
    if (dialog)
        mtb_close_window(dialog);
}

// Drawing

static void draw_text_item(const DialogItem& item)
{
    set_fore_color(item.dimmed ? look::dim : look::black);
    draw_text_lines(item.text, item.rect, item.align);
}

static void draw_field(Dialog* dialog, int item)
{
    const DialogItem& field = dialog->items[size_t(item - 1)];
    draw_field_frame(field.rect, !field.dimmed);
    // edit_field counts from 0, the item from 1.
    if (dialog->edit_field == item - 1) {
        draw_focus_frame(field.rect);
        mtb_text_edit_update(field.rect, *dialog->edit);
        return;
    }
    // Fields without the focus are drawn through a temporary edit record, so their text takes the
    // same drawing path as the one being edited.
    TextEdit resting;
    resting.port = dialog;
    place_field_text(field, resting);
    resting.text = field.text;
    mtb_text_edit_update(field.rect, resting);
}

// Draws a disc of 32 by 32 at the top left of the rectangle, whatever its size. The bars on it
// form a level stroke for stop, a dot over a stem for note, and a stem over a dot for other
// styles.
static void draw_sign(const Rect& r, AlertStyle style)
{
    paint_smooth_oval(r.top, r.left, r.top + 32, r.left + 32, look::ink, look::ink);
    const auto bar = [&](int top, int left, int bottom, int right) {
        fill_rect(make_rect(r.top + top, r.left + left, r.top + bottom, r.left + right), look::white);
    };
    if (style == AlertStyle::stop) {
        bar(14, 8, 18, 24);
    } else if (style == AlertStyle::note) {
        bar(7, 14, 11, 18);
        bar(13, 14, 25, 18);
    } else {
        bar(7, 14, 19, 18);
        bar(22, 14, 26, 18);
    }
}

// An item's own draw function replaces the standard look, but the focus frame below is added to
// both. Controls, lists and groups are told by their members before the type bits are looked at. A
// number out of range gives an empty rectangle and draws nothing.
void draw_dialog_item(Dialog* dialog, int number)
{
    const DialogItem& item = dialog_item(dialog, number);
    if (dialog_item_hidden(dialog, number) || mtb_empty_rect(item.rect))
        return;
    PortScope port(dialog);
    if (item.draw) {
        item.draw(dialog, number);
    } else {
        StyleScope style;
        mtb_text_font(0);
        mtb_text_size(0);
        text_bold(false);
        if (item.control)
            mtb_draw_one_control(item.control);
        else if (item.list)
            draw_list(*item.list);
        else if (item.is_group)
            draw_group_frame(item.rect, dialog_item(dialog, number + 1).text);
        else if (item.type & item_static_text) {
            // number - 2 is the index of the item before, so item 1 has to be let through first.
            if (number == 1 || !dialog->items[size_t(number - 2)].is_group)     // the frame draws its title
                draw_text_item(item);
        } else if (item.type & item_edit_text)
            draw_field(dialog, number);
        else if (item.type & item_icon)
            draw_sign(item.rect, AlertStyle(item.resource));
        else if (item.type & item_picture) {
            if (const Resource* picture = mtb_get_resource_any(type_code("PICT"), item.resource))
                mtb_draw_picture(picture->data, item.rect);
        }
    }
    if (item.key && dialog->focus_item == number)
        draw_focus_frame(item.rect);
}

void mtb_draw_dialog(Dialog* dialog)
{
    PortScope port(dialog);
    mtb_erase_rect(dialog->port_rect);
    for (const Rect& line : dialog->lines)
        draw_etched_line(line.left, line.right, line.top);
    for (int item = 1; item <= dialog_item_count(dialog); ++item)
        draw_dialog_item(dialog, item);
}

// Static text is erased first, since the new text may be shorter and would leave parts of the old
// one standing.
static void redraw_item(Dialog* dialog, int number)
{
    if (!dialog->visible || dialog_item_hidden(dialog, number))
        return;
    PortScope port(dialog);
    const DialogItem& item = dialog_item(dialog, number);
    if (item.type & item_static_text)
        mtb_erase_rect(item.rect);
    draw_dialog_item(dialog, number);
}

// Items

int dialog_item_count(const Dialog* dialog) { return int(dialog->items.size()); }

// A number out of range gives a shared empty item, so callers need no null check and what they
// write to it is lost. It is reset on each such call. References to real items hold until the list
// is resized.
DialogItem& dialog_item(Dialog* dialog, int item)
{
    if (item >= 1 && item <= dialog_item_count(dialog))
        return dialog->items[size_t(item - 1)];
    static DialogItem none;
    none = {};
    return none;
}

std::string mtb_get_dialog_item_text(Dialog* dialog, int item)
{
    // The field being edited has its current text in the edit record, and row.text may be behind.
    // The test for item > 0 keeps item 0 from matching when edit_field is -1.
    if (item == dialog->edit_field + 1 && item > 0)
        return dialog->edit->text;
    const DialogItem& row = dialog_item(dialog, item);
    return row.control ? row.control->title : row.text;
}

void mtb_set_dialog_item_text(Dialog* dialog, int item, std::string_view text)
{
    DialogItem& row = dialog_item(dialog, item);
    if (row.control) {
        set_control_title(row.control, text);
    } else if (item > 0 && item == dialog->edit_field + 1) {
        // Here row.text stays as it was; reading goes to the edit record as long as the field is
        // being edited.
        mtb_text_edit_set_text(text, *dialog->edit);
    } else if (row.text != text) {
        // Fields are cut at their own limit, other texts at no less than 4096: with max_bytes at
        // 255 a field keeps 255 bytes and a static text 4096.
        row.text = cut_text(text, std::max<size_t>(row.max_bytes, row.type & item_edit_text ? 0 : 4096));
        redraw_item(dialog, item);
    }
}

// Half the offset is the limit, so that an item which began left of the window still counts as
// hidden: -20 becomes 16364, well above 8192.
bool dialog_item_hidden(Dialog* dialog, int item) { return dialog_item(dialog, item).rect.left >= hidden_offset / 2; }

// The callers test the hidden state first, so the offset is not added twice. A shown item starts
// below 8192, and its left edge still fits 16 bits after the shift.
static void shift_item(Dialog* dialog, int number, int16_t offset)
{
    DialogItem& item = dialog_item(dialog, number);
    item.rect.left = int16_t(item.rect.left + offset);
    item.rect.right = int16_t(item.rect.right + offset);
}

void hide_dialog_item(Dialog* dialog, int number)
{
    if (dialog_item_hidden(dialog, number))
        return;
    // The focus moves on while the item is still in its place.
    if (has_focus(dialog, number))
        move_dialog_focus(dialog, 1);
    DialogItem& item = dialog_item(dialog, number);
    {
        PortScope port(dialog);
        Rect area = item.rect;
        // Grows the area by 1 at the sides and 7 above and below, which takes in the title that
        // rises 6 over the frame.
        if (item.is_group)
            mtb_inset_rect(area, -1, -7);
        if (item.control)
            mtb_hide_control(item.control);
        else if (dialog->visible)
            mtb_erase_rect(area);
        if (item.is_group)      // its contents lie inside
            mtb_invalidate_rect(area);
    }
    // Comes after the erasing, which needs the visible place.
    shift_item(dialog, number, hidden_offset);
}

void show_dialog_item(Dialog* dialog, int number)
{
    if (!dialog_item_hidden(dialog, number))
        return;
    // Shifted back first, because redraw_item passes over an item that still counts as hidden.
    shift_item(dialog, number, -hidden_offset);
    DialogItem& item = dialog_item(dialog, number);
    if (item.control)
        mtb_show_control(item.control);
    else
        redraw_item(dialog, number);
}

void enable_dialog_item(Dialog* dialog, int number, bool on)
{
    DialogItem& item = dialog_item(dialog, number);
    if (item.control) {
        // Equal values mean a change is due: turning on an inactive control, or turning off an
        // active one. Otherwise it already has the wanted state.
        if (on != (item.control->highlight == control_inactive))
            return;
        if (!on && has_focus(dialog, number))
            move_dialog_focus(dialog, 1);
        mtb_highlight_control(item.control, on ? 0 : control_inactive);
        return;
    }
    if (item.dimmed == !on)
        return;
    if (!on && has_focus(dialog, number))
        move_dialog_focus(dialog, 1);
    item.dimmed = !on;
    // The list box has a flag of its own, which must follow `dimmed` before the redraw.
    if (item.list)
        item.list->enabled = on;
    redraw_item(dialog, number);
}

// Lists count their rows from 1 here, and 0 means no selection, since `selected` is then -1.
int32_t dialog_item_value(Dialog* dialog, int item)
{
    const DialogItem& row = dialog_item(dialog, item);
    return row.control ? row.control->value : row.list ? row.list->selected + 1 : 0;
}

void set_dialog_item_value(Dialog* dialog, int item, int32_t value)
{
    DialogItem& row = dialog_item(dialog, item);
    if (row.control) {
        mtb_set_control_value(row.control, value);
    } else if (row.list) {
        // Values out of range are pulled in: with 10 rows, 0 clears the selection and 99 picks the
        // last row. In an empty list the result is -1.
        row.list->selected = std::clamp<int>(value - 1, -1, int(row.list->rows.size()) - 1);
        scroll_list_to_selection(*row.list);
        redraw_item(dialog, item);
    }
}

void invalidate_dialog_item(Dialog* dialog, int item)
{
    if (dialog_item_hidden(dialog, item))
        return;
    PortScope port(dialog);
    mtb_invalidate_rect(dialog_item(dialog, item).rect);
}

// Popups

void mtb_build_popup_control(Dialog* dialog, int number, std::unique_ptr<Menu> menu, int value)
{
    DialogItem& item = dialog_item(dialog, number);
    if (item.control)
        mtb_dispose_control(item.control);
    item.type = item_control;
    item.draw = nullptr;
    // Counted before the menu is moved into the control, after which `menu` is empty.
    const int count = mtb_count_menu_items(menu.get());
    item.control = mtb_new_control(dialog, item.rect, {}, false, 1, 1, count, popup_proc, nullptr);
    item.control->menu = std::move(menu);
    mtb_set_control_value(item.control, value);
    // The control was made invisible, so its flag is brought in line with the item before the
    // redraw.
    item.control->visible = !dialog_item_hidden(dialog, number);
    redraw_item(dialog, number);
}

int mtb_get_popup_value(Dialog* dialog, int item) { return dialog_item_value(dialog, item); }

void mtb_set_popup_value(Dialog* dialog, int item, int value) { set_dialog_item_value(dialog, item, value); }

}  // namespace canvora
