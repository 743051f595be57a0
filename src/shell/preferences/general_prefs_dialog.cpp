/*
 * Runs the General Preferences dialog on top of general_prefs. show_prefs copies the preferences
 * into the dialog's items, take_hit answers clicks, and take_prefs copies the items back and saves
 * when the user agrees. The brush cursor is the exception: it lives in `choice` while the dialog
 * is open, since the drawing procedures need it, and reaches general_prefs only through
 * take_prefs. Leaving by Cancel therefore changes nothing.
 */
#include "foundation/basics/fixed_math.h"
#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/number_fields.h"
#include "platform/base/bytes.h"
#include "platform/controls/look.h"
#include "platform/files/files.h"
#include "platform/windows/cursors.h"
#include "shell/preferences/preferences.h"
#include "shell/preferences/preferences_dialogs.h"
#include "shell/tools/brush_cursors.h"

#include <cmath>

// General Preferences. The brush cursor is chosen by its shape and its direction, which
// stand round a sample of it.

namespace canvora {

namespace {

constexpr int16_t general_dialog = 21;
enum Item {
    ok_button = 1, cancel_button = 2,
    first_name = 4, last_name = 12,             // every second one, each after its title
    first_direction = 13, last_direction = 20,
    cursor_sample = 21, first_shape = 22, last_shape = 25,
    margin = 27, margin_title = 26, margin_unit = 28,
    marker_follows = 29, full_detail = 30, warn_when_missing = 31,
    shaped_cursor = 32, plain_cursor = 33,
    swap_volume = 34, direction_title = 39, size_unit = 43,
    keep_days = 46, keep_days_title = 45, keep_days_unit = 47,
    ask_before_committing = 48,
};

// The order is that of the text fields: names[i] belongs to item first_name + 2 * i, so
// path_library stands in item 8. Reordering one without the other would swap the libraries.
constexpr std::string GeneralPrefs::*names[] = {
    &GeneralPrefs::brush_library, &GeneralPrefs::paper_library, &GeneralPrefs::path_library,
    &GeneralPrefs::floater_library, &GeneralPrefs::color_set};

// One table serves for showing, toggling and taking the check boxes, so a new one needs just its
// item and a row here.
constexpr struct {
    int item;
    bool GeneralPrefs::*on;
} check_boxes[] = {
    {marker_follows, &GeneralPrefs::marker_follows_clone_source},
    {full_detail, &GeneralPrefs::full_detail_when_reduced},
    {warn_when_missing, &GeneralPrefs::warn_when_stroke_misses},
    {ask_before_committing, &GeneralPrefs::ask_before_committing},
};

// `look` is left alone when the plain cursor is chosen, so going back to the shaped one brings
// back the same shape and direction.
struct CursorChoice {
    BrushCursorLook look;
    bool plain = false;
} choice;

// Black on the gray of palettes, with its white edge; the sample stands on the dialog itself.
void draw_brush_cursor(const Rect& r, int16_t id, bool on_dialog)
{
    const Cursor* cursor = get_cursor(id);
    if (!cursor)
        return;
    uint32_t pixels[16 * 16] = {};
    for (int v = 0; v < 16; ++v) {
        for (int h = 0; h < 16; ++h) {
            // Each row is a 16-bit word with its leftmost pixel in the highest bit: h = 0 tests
            // 0x8000 and h = 15 tests 0x0001. Pixels that are in neither data nor mask stay zero,
            // with no alpha.
            const int bit = 0x8000 >> h;
            if (cursor->data[v] & bit)
                pixels[16 * v + h] = 0xFF000000;
            else if (cursor->mask[v] & bit && !on_dialog)
                pixels[16 * v + h] = 0xFFFFFFFF;
        }
    }
    // Centers the 16 pixels: between left 10 and right 42 the middle is 26, so drawing starts at
    // 18.
    draw_argb(pixels, 16, 16, (r.left + r.right) / 2 - 8, (r.top + r.bottom) / 2 - 8);
}

void draw_sample(Dialog* dialog, int item)
{
    const Rect& r = dialog_item(dialog, item).rect;
    mtb_erase_rect(r);
    draw_brush_cursor(r, brush_cursor_id(choice.plain ? plain_brush_cursor : brush_cursor_number(choice.look)), true);
}

void draw_shape(Dialog* dialog, int item)
{
    Rect r = dialog_item(dialog, item).rect;
    const int shape = item - first_shape;
    // The frame is what remains of this fill after the inset rectangle is painted over it: 2
    // pixels of ink for the chosen shape, 1 pixel of edge color for the others. The shapes are
    // shown in direction 0, whatever direction is chosen.
    fill_rect(r, shape == choice.look.shape ? look::ink : look::edge);
    mtb_inset_rect(r, shape == choice.look.shape ? 2 : 1, shape == choice.look.shape ? 2 : 1);
    fill_rect(r, look::palette);
    draw_brush_cursor(r, brush_cursor_id(brush_cursor_number({shape, 0})), false);
}

// Brings the items in line with `choice`, so it has to follow each change of it. The plain cursor
// has neither shape nor direction, and their items are hidden then. The shapes are redrawn because
// the thick frame may have moved from one to another.
void show_cursor_choice(Dialog* dialog)
{
    choose_dialog_radio(dialog, shaped_cursor, plain_cursor, choice.plain ? plain_cursor : shaped_cursor);
    choose_dialog_radio(dialog, first_direction, last_direction, first_direction + choice.look.direction);
    const auto show = [&](int item) { choice.plain ? hide_dialog_item(dialog, item) : show_dialog_item(dialog, item); };
    show(direction_title);
    for (int item = first_direction; item <= last_direction; ++item)
        show(item);
    for (int item = first_shape; item <= last_shape; ++item) {
        show(item);
        invalidate_dialog_item(dialog, item);
    }
    invalidate_dialog_item(dialog, cursor_sample);
}

// Adds the volumes with room for a swap file. Returns the item of the one in use.
int add_volumes(Menu& menu)
{
    // 20 MB, or 20971520 bytes.
    constexpr int64_t least_room = 20 << 20;
    int chosen = 1;
    for (const Volume& volume : writable_volumes()) {
        if (volume.free_bytes < least_room)
            continue;
        MenuItem item;
        item.text = volume.name;
        append_menu_item(&menu, std::move(item));
        // The preference holds at most 31 bytes of the name, so the volume's name is cut the same
        // way before they are compared. Without a match the first item is returned.
        if (cut_text(volume.name, 31) == general_prefs.swap_volume)
            chosen = mtb_count_menu_items(&menu);
    }
    return chosen;
}

void show_prefs(Dialog* dialog)
{
    for (int i = 0; i < int(std::size(names)); ++i) {
        dialog_item(dialog, first_name + 2 * i).max_bytes = 63;
        mtb_set_dialog_item_text(dialog, first_name + 2 * i, general_prefs.*names[i]);
    }
    for (const auto& box : check_boxes)
        set_dialog_item_value(dialog, box.item, general_prefs.*box.on);
    set_item_text_real(dialog, margin, fixed_to_real(general_prefs.floater_margin));
    set_item_text_int(dialog, keep_days, general_prefs.session_keep_days);
    auto volumes = std::make_unique<Menu>();
    const int volume = add_volumes(*volumes);
    mtb_build_popup_control(dialog, swap_volume, std::move(volumes), volume);
    // The values of DisplayUnit serve as the item numbers of this popup, here and in take_prefs.
    mtb_set_popup_value(dialog, size_unit, general_prefs.size_unit);
    choice = {brush_cursor_look(general_prefs.brush_cursor), general_prefs.brush_cursor == plain_brush_cursor};
    dialog_item(dialog, cursor_sample).draw = draw_sample;
    for (int item = first_shape; item <= last_shape; ++item) {
        dialog_item(dialog, item).draw = draw_shape;
        dialog_item(dialog, item).key = [](Dialog*, int, const Event& event) { return event_character(event) == ' '; };
    }
    show_cursor_choice(dialog);
    select_dialog_text(dialog, first_name);
}

// False, after a message, when a number can't be used.
bool take_prefs(Dialog* dialog)
{
    double margin_value = 0;
    int16_t days = 0;
    // Both numbers are checked before anything is stored, so a refused one leaves general_prefs as
    // it was. If the margin fails, the days aren't looked at, and there is one message at most.
    if (!get_item_real_in_range(dialog, margin, margin_value, 0, 50) || !get_item_short(dialog, keep_days, days, 1, 10))
        return false;
    for (int i = 0; i < int(std::size(names)); ++i)
        general_prefs.*names[i] = mtb_get_dialog_item_text(dialog, first_name + 2 * i);
    for (const auto& box : check_boxes)
        general_prefs.*box.on = dialog_item_value(dialog, box.item);
    // No item of this dialog stands for this one; agreeing turns it off.
    general_prefs.no_idle_writes = false;
    general_prefs.floater_margin = Fixed(std::lround(margin_value * fixed_one));
    general_prefs.session_keep_days = days;
    general_prefs.brush_cursor = choice.plain ? plain_brush_cursor : brush_cursor_number(choice.look);
    general_prefs.size_unit = DisplayUnit(mtb_get_popup_value(dialog, size_unit));
    const Menu& volumes = *dialog_item(dialog, swap_volume).control->menu;
    // With no volume in the popup there is no text to read, and the stored name stays.
    if (mtb_count_menu_items(&volumes) > 0)
        general_prefs.swap_volume =
            cut_text(mtb_get_menu_item_text(&volumes, mtb_get_popup_value(dialog, swap_volume)), 31);
    save_general_prefs();
    return true;
}

void take_hit(Dialog* dialog, int item)
{
    const auto select = [&](int field) { select_dialog_text(dialog, field); };
    for (const auto& box : check_boxes) {
        if (item == box.item)
            return toggle_dialog_item(dialog, item);
    }
    // Titles have odd numbers from 3 to 11, and a click on one selects the field after it. Item 5
    // gives (5 - 4) % 2 = 1 and selects 6; item 3 gives -1, which also counts as true; field 6
    // gives 0 and goes on.
    if (item >= first_name - 1 && item <= last_name && (item - first_name) % 2)
        return select(item + 1);
    if (item == margin_title || item == margin_unit)
        return select(margin);
    if (item == keep_days_title || item == keep_days_unit)
        return select(keep_days);

    if (item == shaped_cursor || item == plain_cursor)
        choice.plain = item == plain_cursor;
    else if (item >= first_direction && item <= last_direction)
        choice.look.direction = item - first_direction;
    else if (item >= first_shape && item <= last_shape)
        choice.look.shape = item - first_shape;
    else
        return;
    show_cursor_choice(dialog);
}

}  // namespace

void run_general_prefs()
{
    Dialog* dialog = open_dialog(general_dialog);
    if (!dialog)
        return;
    show_prefs(dialog);
    mtb_show_window(dialog);
    int item = next_dialog_hit();
    // take_prefs runs only for the OK button. If it refuses, the dialog stays open and take_hit
    // gets the OK item, which it ignores.
    while (item != 0 && item != cancel_button && !(item == ok_button && take_prefs(dialog))) {
        take_hit(dialog, item);
        item = next_dialog_hit();
    }
    mtb_dispose_dialog(dialog);
}

}  // namespace canvora
