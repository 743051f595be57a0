/*
 * Writes the fields of script tokens as text for the list, and runs the dialogs that change them.
 * Row text is a label followed by value_text, which picks the wording by row style first and by
 * field type after that. Editing makes a similar choice, then hands a fill and a take function to
 * run_editor, which owns the dialog and its event loop. The value counts only when the edit
 * returns true. Both ways use the same ranges, so a number is read, shown and limited by the same
 * rules.
 */
#include "palettes/scripts/field_values.h"

#include "foundation/dialogs/dialog_tools.h"
#include "foundation/dialogs/messages.h"
#include "foundation/dialogs/number_fields.h"
#include "platform/controls/controls.h"
#include "platform/controls/menus.h"
#include "platform/files/resources.h"
#include "platform/windows/cursors.h"
#include "script/tokens/field_numbers.h"

#include <cmath>
#include <functional>

namespace canvora {

namespace {

constexpr int16_t field_labels = 24;
constexpr int16_t off_text = 107, on_text = 108, color_text = 109;
constexpr int16_t switch_dialog = 310, number_dialog = 311, range_dialog = 312, color_dialog = 313, text_dialog = 314;
// Item numbers shared by the dialogs. The color dialog has its three number fields at value_item
// and the two numbers after it, so label_item isn't a label there.
enum Item { ok = 1, cancel, value_item, label_item };

bool is_choice(const FieldRow& shown) { return shown.style == FieldRow::label_choice || shown.style == FieldRow::menu_choice; }

// The names come in the order of their numbers: either `option` strings in a row from `label` on,
// or the items of a menu. A menu that can't be loaded gives an empty list.
std::vector<std::string> choice_names(const FieldRow& shown)
{
    std::vector<std::string> names;
    if (shown.style == FieldRow::label_choice) {
        for (int i = 0; i < shown.option; ++i)
            names.push_back(mtb_get_indexed_string(field_labels, shown.label + i));
    } else if (const std::unique_ptr<Menu> menu = copy_menu_resource(shown.label)) {
        // A dividing line keeps its place as an empty name, so that the items after it still match
        // their numbers. Text from a '|' on is cut off.
        for (const MenuItem& item : menu->items)
            names.push_back(item.text == "-" ? "" : item.text.substr(0, item.text.find('|')));
    }
    return names;
}

// The stored numbers of the first choice and of the last.
FieldRange choice_range(const FieldRow& shown)
{
    // Without a range of its own, a menu counts from 1 and labels count from 0. A menu of four
    // items thus covers 1 to 4, and an empty list ends one below its start, so that no number fits
    // it.
    const double first = has_range(shown.range) ? shown.range.min : shown.style == FieldRow::menu_choice;
    return {first, first + double(choice_names(shown).size()) - 1};
}

// Empty when the number stands for no choice.
std::string choice_name(const FieldRow& shown, int32_t number)
{
    const FieldRange range = choice_range(shown);
    // The range test also guards the index: with a range from 1 to 4, number 3 takes names[2].
    return number >= range.min && number <= range.max ? choice_names(shown)[size_t(number - range.min)] : "";
}

// The label of a choice among labels is that of its first, which says nothing about the others.
std::string label_of(const DescribeRow& field)
{
    if (field.shown.style == FieldRow::label_choice)
        return "";
    return field.shown.style == FieldRow::menu_choice && !field.label.ends_with(':') ? field.label + ':' : field.label;
}

// What the row states and what the command allows, both at once. For choices the row's part comes
// from the number of names.
FieldRange stated_range(const DescribeRow& field)
{
    return common_range(is_choice(field.shown) ? choice_range(field.shown) : field.shown.range, field.allowed);
}

// The range travels with the type because it takes part in how the stored bits are read: a word
// may count as signed or unsigned.
ScriptField stored_field(const DescribeRow& field) { return {field.type, stated_range(field)}; }

std::string number_text(FieldType type, double number) { return real_text(number, is_whole(type) ? 0 : 6); }

// Part 0 is the highest of the three bytes: 0x336699 gives 51, 102 and 153.
int color_part(int32_t color, int part) { return color >> (16 - 8 * part) & 255; }

std::string value_text(const DescribeRow& field, const FieldValue& value)
{
    if (field.shown.style == FieldRow::none)
        return "…";
    if (field.shown.style == FieldRow::on_off)
        return mtb_get_indexed_string(interface_strings, value.number != 0 ? on_text : off_text);
    if (field.type == FieldType::text)
        return '"' + value.text + '"';
    if (field.type == FieldType::color) {
        const auto part = [&](int i) { return std::to_string(color_part(value.number, i)); };
        return fill_format(mtb_get_indexed_string(interface_strings, color_text), {part(0), part(1), part(2)});
    }
    // A number outside the choices has no name and is shown as a plain number, so an odd value in
    // a script stays visible.
    const std::string name = is_choice(field.shown) ? choice_name(field.shown, value.number) : "";
    return name.empty() ? number_text(field.type, number_of(stored_field(field), value)) : name;
}

// Dialogs

// `take` reads the fields at OK, and returns the one that is wrong or 0. Returns false on Cancel.
bool run_editor(int16_t id, const std::function<void(Dialog*)>& fill, const std::function<int(Dialog*)>& take)
{
    Dialog* dialog = open_dialog(id);
    if (!dialog) {
        show_message(not_enough_memory);
        return false;
    }
    fill(dialog);
    // The switch dialog has no text field to select; its value item is a control that is toggled
    // below.
    if (id != switch_dialog)
        select_dialog_text(dialog, value_item);
    mtb_init_cursor();
    mtb_show_window(dialog);
    int item = 0;
    // Leaves on Cancel, on a hit of 0, or through the break once `take` accepts the fields. Only
    // the last leaves `item` at ok, which is what the result tests.
    while ((item = next_dialog_hit()) != 0 && item != cancel) {
        if (id == switch_dialog && item == value_item)
            toggle_dialog_item(dialog, item);
        if (item != ok)
            continue;
        // A refused field is selected for retyping and the dialog stays open, so one bad entry
        // doesn't lose the others.
        const int wrong = take(dialog);
        if (wrong == 0)
            break;
        mtb_beep(1);
        select_dialog_text(dialog, wrong);
    }
    mtb_dispose_dialog(dialog);
    return item == ok;
}

bool edit_switch_value(const DescribeRow& field, FieldValue& value)
{
    const auto fill = [&](Dialog* dialog) {
        const std::string_view label = field.label;
        // Drops a colon at the end, as the label becomes the title of the control: ends_with
        // counts as 1 or 0 in the length.
        set_control_title(dialog_item(dialog, value_item).control, label.substr(0, label.size() - label.ends_with(':')));
        set_dialog_item_value(dialog, value_item, value.number != 0);
    };
    return run_editor(switch_dialog, fill, [&](Dialog* dialog) {
        value = dialog_item_value(dialog, value_item);
        return 0;
    });
}

bool edit_color_value(FieldValue& value)
{
    const auto fill = [&](Dialog* dialog) {
        for (int part = 0; part < 3; ++part)
            set_item_text_int(dialog, value_item + part, color_part(value.number, part));
    };
    return run_editor(color_dialog, fill, [&](Dialog* dialog) {
        int32_t color = 0;
        for (int item = value_item; item < value_item + 3; ++item) {
            int32_t level = 0;
            if (!get_item_long(dialog, item, level) || level < 0 || level > 255)
                return item;
            // Each part moves the earlier ones up by a byte, the reverse of color_part: 51, 102
            // and 153 give 0x336699. The value is set after all three have passed.
            color = color << 8 | level;
        }
        value = color;
        return 0;
    });
}

bool edit_string_value(const DescribeRow& field, FieldValue& value)
{
    const auto fill = [&](Dialog* dialog) {
        mtb_set_dialog_item_text(dialog, label_item, field.label);
        mtb_set_dialog_item_text(dialog, value_item, value.text);
    };
    return run_editor(text_dialog, fill, [&](Dialog* dialog) {
        value.text = mtb_get_dialog_item_text(dialog, value_item);
        // Text longer than a token may hold is refused here and the dialog stays open for the user
        // to shorten it.
        return value.text.size() > max_token_text ? int(value_item) : 0;
    });
}

// Returns false when the text is no number that the field takes.
bool read_number(const DescribeRow& field, const std::string& text, FieldValue& value)
{
    constexpr double last_digit = 1e-6;     // a limit may be typed as the dialog shows it
    const FieldRange range = editable_range(field);
    int32_t whole = 0;
    double number = 0;
    if (is_whole(field.type) ? !parse_long_in_range(text, whole) : !parse_real_in_range(text, number))
        return false;
    // Just one of the two was read and the other is still 0, so the sum is the number typed,
    // whatever the type.
    number += whole;
    // Half of the last shown digit is forgiven at both ends. A limit of 0.6666667 is shown as
    // 0.666667, slightly above itself; typing that is accepted, and the clamp below brings it back
    // to the exact limit.
    if (number < range.min - last_digit / 2 || number > range.max + last_digit / 2)
        return false;
    number = std::clamp(number, range.min, range.max);
    if (is_floating(field.type))
        value = number;
    else
        value = is_whole(field.type) ? whole : int32_t(number * units_in_one(field.type) + 0.5);
    return true;
}

// A number that the user leaves alone keeps the digits that the dialog doesn't show.
bool edit_number_value(const DescribeRow& field, FieldValue& value)
{
    const FieldRange range = editable_range(field);
    const std::string before = number_text(field.type, number_of(stored_field(field), value));
    // The limits have to be set before run_editor opens the dialog that shows them.
    mtb_set_param_text(number_text(field.type, range.min), number_text(field.type, range.max));
    const auto fill = [&](Dialog* dialog) {
        // For a choice the user types its number, so the label shows the row with the name of the
        // present choice.
        mtb_set_dialog_item_text(dialog, label_item, is_choice(field.shown) ? field_row_text(field, value) : field.label);
        mtb_set_dialog_item_text(dialog, value_item, before);
    };
    bool changed = false;
    const auto take = [&](Dialog* dialog) {
        const std::string text = mtb_get_dialog_item_text(dialog, value_item);
        // Untouched text is accepted without being read, so OK works even if the stored number
        // lies outside the limits. The result is then false and nothing is stored.
        changed = text != before;
        return !changed || read_number(field, text, value) ? 0 : int(value_item);
    };
    return run_editor(has_range(stated_range(field)) ? range_dialog : number_dialog, fill, take) && changed;
}

}  // namespace

std::string field_row_text(const DescribeRow& field, const FieldValue& value)
{
    const std::string label = label_of(field);
    return (label.empty() ? "" : label + ' ') + value_text(field, value);
}

FieldRange editable_range(const DescribeRow& field)
{
    const ScriptField stored = stored_field(field);
    // Limits by what comes back after storing: a byte is read as 0 to 255, and a word as signed
    // unless its range makes it unsigned. A number outside would return as another one.
    const FieldRange as_read_back = field.type == FieldType::byte ? FieldRange{0, UINT8_MAX}
                                  : field.type == FieldType::word && !is_unsigned_word(stored) ? FieldRange{INT16_MIN, INT16_MAX}
                                                                                               : FieldRange{};
    return common_range(possible_range(stored), as_read_back);
}

bool edit_field_value(const DescribeRow& field, FieldValue& value)
{
    if (field.shown.style == FieldRow::none)
        return false;
    // The style is asked before the type, as in value_text, so a field shown as on or off gets the
    // switch dialog whatever its type.
    if (field.shown.style == FieldRow::on_off)
        return edit_switch_value(field, value);
    if (field.type == FieldType::text)
        return edit_string_value(field, value);
    return field.type == FieldType::color ? edit_color_value(value) : edit_number_value(field, value);
}

}  // namespace canvora
