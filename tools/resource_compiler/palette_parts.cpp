/*
 * Turns the parts of a palette page into controls with their rectangles, bindings and commands.
 * add_part looks up the part's kind and calls its function, which takes what it needs out of the
 * part, adds controls to maker.page through add_control and returns the height of its row; kinds
 * that aren't in the table go to add_picture_part. What expect_all_taken then finds left in the
 * part is an error. The maker carries the next item number from part to part, and a drawer leaves
 * a flag in it for the popup that follows.
 */
#include "palette_parts.h"

#include "palettes/kit/binding_names.h"
#include "platform/base/bytes.h"

#include <charconv>
#include <cmath>
#include <numbers>

using namespace canvora;

namespace {

constexpr int row_height = 22, button_row_height = 28;
constexpr int readout_gap = 4, readout_width = 30;
// Menus made from the items of a part are numbered from here up, past ids that a different menu
// holds.
constexpr int16_t first_own_menu = 20000;

// Where the control of a labelled part begins.
int after_label(const PageMaker& maker, const Place& place) { return place.left + (maker.is_bar ? 70 : 80); }
Rect whole_row(const Place& place) { return make_rect(place.top, place.left - 8, place.top + row_height, place.right); }

std::string take_label(Part& part)
{
    // Counted in bytes of UTF-8, so a label with characters outside ASCII holds fewer than 31 of
    // them.
    constexpr size_t longest_label = 31;
    const std::string label = take_text(part);
    if (label.size() > longest_label)
        fail(part.line, "\"" + label + "\" is longer than 31 bytes");
    return label;
}

// Takes a word such as 0..1 apart at its first two dots. Both ends have to be there: "..1" is
// refused, because from_chars finds no number in an empty text.
std::pair<double, double> take_range(Part& part)
{
    const std::string word = take_next_word(part, "a range such as 0..1");
    const size_t dots = word.find("..");
    const auto number = [&](std::string_view text) {
        double value = 0;
        const auto [end, error] = std::from_chars(text.begin(), text.end(), value);
        // The test of end refuses a number with something behind it, such as 1x. The limit lets
        // add_field put both ends into 16 bits.
        if (dots == word.npos || error != std::errc() || end != text.end() || std::abs(value) > INT16_MAX)
            fail(part.line, "\"" + word + "\" is no range");
        return value;
    };
    // The lower end has to be read first: in a word without dots this call fails, before dots + 2
    // could wrap around and cut the word at a wrong place.
    const double lowest = number(std::string_view(word).substr(0, dots));
    return {lowest, number(std::string_view(word).substr(dots + 2))};
}

int add_slider(PageMaker& maker, Part& part, const Place& place)
{
    constexpr double degree = std::numbers::pi / 180;
    // The step is in the unit of the range as it is written, and unit turns that into the unit
    // that is stored. Only degrees differ: they are written as degrees and stored as radians.
    static constexpr struct Readout { std::string_view word; SliderDisplay display; double step, unit = 1; } readouts[] = {
        {"percent", SliderDisplay::percent, 0.01}, {"whole", SliderDisplay::whole, 1},
        {"degrees", SliderDisplay::degrees, 1, degree}, {"growth", SliderDisplay::percent_above_one, 0.01},
        {"tenths", SliderDisplay::one_decimal, 0.1}, {"hundredths", SliderDisplay::two_decimals, 0.01},
        {"size", SliderDisplay::radius_as_size, 0.05}, {"log", SliderDisplay::exponential, 0.05},
        {"ratio", SliderDisplay::exponential_2, 0.05},
    };
    const auto [lowest, highest] = take_range(part);
    const std::string word = take_next_word(part, "its kind of read-out");
    const Readout* readout = std::ranges::find(readouts, word, &Readout::word);
    if (readout == std::end(readouts))
        fail(part.line, "\"" + word + "\" is no kind of read-out");
    // The range and the step go through the same conversion, so they stay in proportion. With
    // degrees, 180 is stored as 3.14159 times fixed_one, rounded to the nearest whole number.
    const auto stored = [&](double value) { return int32_t(std::lround(value * readout->unit * fixed_one)); };

    // Room for the read-out is kept at the right. In a cell from 8 to 200 that is not in the bar,
    // the slider runs from 88 to 165 and the read-out's box from 169 to 199.
    const int top = place.top + 3, right = place.right - readout_gap - readout_width - (maker.is_bar ? 0 : 1);
    ControlDefinition& slider = add_control(maker, part, ControlKind::slider,
                                            make_rect(top, after_label(maker, place), top + 12, right));
    slider.label = take_label(part);
    slider.command = command_of(part, "Set");
    slider.hit_bounds = make_rect(top - 2, right + readout_gap, top + 14, right + readout_gap + readout_width);
    slider.visible_bounds = whole_row(place);
    slider.slider_minimum = stored(lowest);
    slider.slider_maximum = stored(highest);
    slider.slider_step = stored(readout->step);
    slider.display = readout->display;
    return row_height;
}

// The same items give the same menu.
int16_t menu_of_items(Compiled& out, const Part& part)
{
    // The items are laid out as compile_menu does it: a count, then for each item a byte, four
    // bytes of key, two of submenu and the text. They are written once, as they don't depend on
    // the id.
    ByteWriter items;
    write_u16(items, uint16_t(part.items.size()));
    for (const std::string& item : part.items) {
        write_u8(items, 1);         // enabled
        write_zeros(items, 6);      // no key, no submenu
        write_text(items, item);
    }
    // The id is part of the data, so the menu is built anew for each id that is tried. A free id
    // takes the menu, an id with equal data is shared, and another menu in the way sends the
    // search on. Two popups with the same items may both get 20000, and one with other items then
    // gets 20001.
    for (int16_t id = first_own_menu;; ++id) {
        ByteWriter menu;
        write_i16(menu, id);
        write_u8(menu, 0);          // no title
        write_bytes(menu, items.bytes);
        const auto entry = out.entries.try_emplace({type_code("MENU"), id}, Compiled::Entry{{}, menu.bytes, part.line}).first;
        if (entry->second.data == menu.bytes)
            return id;
    }
}

// The slots of the drawer before it show and choose the same as the popup.
void name_drawer(PageMaker& maker, const ControlDefinition& popup)
{
    // Neither search is tested for failure: add_drawer sets popup_names_drawer after it has added
    // the group and the first slot. The group was made with an empty command, which is filled in
    // here. The first slot alone gets the binding, because it stands for the whole group.
    std::ranges::find(maker.page.groups, first_slot_item, &GroupDefinition::first_item)->command = popup.command;
    std::ranges::find(maker.page.controls, first_slot_item, &ControlDefinition::item_number)->binding = popup.binding;
    maker.popup_names_drawer = false;
}

int add_popup(PageMaker& maker, Part& part, const Place& place)
{
    const std::string label = take_label(part);
    // A popup without a label starts at the left of its cell instead of leaving room for one.
    const int top = place.top + 3, left = label.empty() ? place.left : after_label(maker, place);
    ControlDefinition& popup = add_control(maker, part, ControlKind::popup, make_rect(top, left, top + 16, place.right),
                                           maker.popup_names_drawer ? drawer_popup_item : 0);
    popup.label = label;
    popup.shows_label = !label.empty();
    // Ends just before the popup. Without a label it has no width.
    popup.title_bounds = make_rect(top, place.left - 2, top + 14, left - 2);
    popup.visible_bounds = whole_row(place);
    popup.command = command_of(part, "Set");
    if (take_option(part, "filled"))
        popup.menu_source = MenuSource::filled;
    else if (take_option(part, "reversed"))
        popup.menu_source = MenuSource::reversed;
    if (!part.items.empty()) {
        popup.menu_id = menu_of_items(maker.out, part);
        // The items are used up, and must be gone before add_part checks for leftovers.
        part.items.clear();
    } else if (take_option(part, "menu") || !part.words.empty() || popup.menu_source != MenuSource::filled) {
        popup.menu_id = int16_t(take_number(part, 1, INT16_MAX));
        // The menu has to be among the entries already when this part is made.
        if (!maker.out.entries.contains({type_code("MENU"), popup.menu_id}))
            fail(part.line, "there is no menu " + std::to_string(popup.menu_id));
    }
    // Comes last, because name_drawer copies the command and the binding of the finished popup.
    if (maker.popup_names_drawer)
        name_drawer(maker, popup);
    return row_height;
}

ControlDefinition& add_box(PageMaker& maker, Part& part, ControlKind kind, const Place& place, int item_number = 0)
{
    const int top = place.top + 6;
    ControlDefinition& box = add_control(maker, part, kind, make_rect(top, place.left, top + 10, place.right), item_number);
    box.label = take_label(part);
    // Clicks count a little above and below the box too, over the full width of the cell.
    box.hit_bounds = box.visible_bounds = make_rect(top - 3, place.left, top + 14, place.right);
    return box;
}

int add_check(PageMaker& maker, Part& part, const Place& place)
{
    add_box(maker, part, ControlKind::check_box, place).command = command_of(part, "Toggle");
    return row_height;
}

// The first of a binding keeps item numbers free for the others.
int add_radio(PageMaker& maker, Part& part, const Place& place)
{
    constexpr int most_radios = 16;
    // The command is what binds radio buttons together: two with the same binding share a group
    // unless one has a command of its own.
    const std::string command = command_of(part, "Set");
    std::vector<GroupDefinition>& groups = maker.page.groups;
    auto group = std::ranges::find(groups, command, &GroupDefinition::command);
    if (group == groups.end()) {
        // Inserting at the end may move the groups, so the iterator is replaced by the one that
        // insert returns.
        group = groups.insert(group, {0, maker.next_item, 0, group_of_radio_buttons, true, command, {}});
        // Sixteen numbers are set aside at once, because the buttons of a group must follow one
        // another even if other parts stand between them. If the next item is 5, the group owns 5
        // to 20, its third button is item 7, and the next other control is 21.
        maker.next_item += most_radios;
    }
    if (group->item_count == most_radios)
        fail(part.line, "a group has at most 16 radio buttons");
    const int16_t index = group->item_count++;
    ControlDefinition& radio = add_box(maker, part, ControlKind::radio_button, place, group->first_item + index);
    radio.index = index;
    // The first button written starts as the chosen one.
    radio.on = index == 0;
    return row_height;
}

int add_field(PageMaker& maker, Part& part, const Place& place)
{
    const auto [lowest, highest] = take_range(part);
    const int top = place.top + 1, left = after_label(maker, place);
    ControlDefinition& field = add_control(maker, part, ControlKind::numeric_field, make_rect(top, left, top + 17, left + 60));
    field.label = take_label(part);
    field.command = command_of(part, "Set");
    // The label in front of the field is what hit_bounds covers, not the field itself.
    field.hit_bounds = make_rect(top, place.left, top + 17, left);
    field.visible_bounds = whole_row(place);
    // take_range has kept both ends within 16 bits. A fraction is cut off, so 0.5..10.5 becomes 0
    // to 10.
    field.minimum = int16_t(lowest);
    field.maximum = int16_t(highest);
    return row_height;
}

// The text is its format if the part has a binding.
void add_readout(PageMaker& maker, const Part& part, const std::string& text, int top, int left, int right)
{
    ControlDefinition& readout = add_control(maker, part, ControlKind::text_readout, make_rect(top, left, top + 10, right));
    // add_control lets a control take clicks; a read-out must not.
    readout.flags = 0;
    readout.visible_bounds = make_rect(top - 3, left, top + 12, right);
    (part.binding.empty() ? readout.label : readout.format) = text;
}

int add_text(PageMaker& maker, Part& part, const Place& place)
{
    // The limit of 31 bytes holds for fixed text. A format for a bound value is taken without it.
    add_readout(maker, part, part.binding.empty() ? take_label(part) : take_text(part), place.top + 7, place.left, place.right);
    return row_height;
}

int add_button(PageMaker& maker, Part& part, const Place& place)
{
    const int top = place.top + (maker.is_bar ? 0 : 3);
    ControlDefinition& button = add_control(maker, part, ControlKind::push_button,
                                            make_rect(top, place.left, top + 20, place.right));
    button.label = take_text(part);
    // The empty verb means that no command can be made from the binding, so a button without one
    // of its own is an error.
    button.command = command_of(part, {});
    button.flags |= control_raised_look;
    button.raised = true;
    // Reaches further to the right and below than to the left and above. In a row that isn't in
    // the bar it ends 29 below the top of the row, one more than the row's height.
    button.marker_bounds = make_rect(top - 2, place.left - 2, top + 26, place.right + 6);
    button.visible_bounds = button.marker_bounds;
    return button_row_height;
}

int add_list(PageMaker& maker, Part& part, const Place& place)
{
    constexpr int list_row = 15, bar_width = 16;
    const int height = take_number(part, 1, 60) * list_row, top = place.top + 3;
    // The text names the list and goes in as the binding before add_control is called, so that it
    // is checked there as a binding name. It replaces a binding the part may have had.
    part.binding = take_text(part);
    const Rect rows = make_rect(top, place.left, top + height, place.right - bar_width);
    ControlDefinition& list = add_control(maker, part, ControlKind::list, rows);
    list.click_name = list.content_name = part.binding;
    list.flags |= control_sunken_outline;
    list.visible_bounds = grown(rows, 2);
    // The bar stands two pixels off the rows and is as high as their outline. It ends two pixels
    // beyond the cell, as the outline of a list without a bar would.
    const Rect bar = make_rect(top - 2, rows.right + 2, rows.bottom + 2, rows.right + 2 + bar_width);
    add_control(maker, part, ControlKind::scroll_bar, bar).click_name = part.binding;
    return height + 10;
}

int add_bounds(PageMaker& maker, Part& part, const Place& place)
{
    constexpr int line_height = 15;
    const std::string name = take_text(part);
    const int half = (place.right - place.left) / 2;
    int count = 0;
    for (const std::string side : {"Left", "Right", "Top", "Bottom", "Width", "Height"}) {
        part.binding = name + " " + side;
        const int left = place.left + count % 2 * half;
        // Two to a line: the third, Top, has count 2, so it stands at the left of the second line,
        // 17 below the top of the row, with the format "T %d". The count goes up here, after left
        // has been worked out from it.
        add_readout(maker, part, side.substr(0, 1) + " %d", place.top + 2 + count++ / 2 * line_height, left, left + half);
    }
    return 3 * line_height + 4;
}

int add_steps(PageMaker& maker, Part& part, const Place& place)
{
    constexpr int button_width = 28, button_pitch = 32, number_width = 40;
    // Laid out from the right: four buttons take 3 * 32 + 28 = 124 pixels and the number 40 before
    // them. In a cell that ends at 220 the buttons begin at 96 and the number at 56, and the label
    // gets what is left.
    const int buttons_left = place.right - 3 * button_pitch - button_width, number_left = buttons_left - number_width;
    // A part without binding or tip, for the label and the buttons. Since it has no binding,
    // add_readout takes its text as a label, while the number uses the part itself and its
    // binding.
    Part other;
    other.line = part.line;
    add_readout(maker, other, take_label(part), place.top + 9, place.left, number_left);
    add_readout(maker, part, "%d", place.top + 9, number_left, buttons_left);
    // The label has been taken before, so this is the text after it: with "Size", the third button
    // gets the command "Halve Size".
    const std::string name = take_text(part);
    const std::pair<std::string, std::string> buttons[] = {
        {"−", "Decrement " + name + " By One"}, {"+", "Increment " + name + " By One"},
        {"÷2", "Halve " + name}, {"×2", "Double " + name}};
    int left = buttons_left;
    for (const auto& [sign, command] : buttons) {
        // Set again for each button, because add_button takes the text out of the part.
        other.texts = {sign};
        other.command = command;
        add_button(maker, other, {left, left + button_width, place.top});
        left += button_pitch;
    }
    return button_row_height;
}

int add_line(PageMaker& maker, Part& part, const Place& place)
{
    // A groove takes no clicks, so the flags from add_control are dropped.
    add_control(maker, part, ControlKind::horizontal_groove,
                make_rect(place.top + 1, place.left, place.top + 3, place.right)).flags = 0;
    return 8;
}

int add_strip(PageMaker& maker, Part& part, const Place&)
{
    constexpr int height = 16;
    // The strip ignores its cell: it lies at the top of the page and is as wide as the page.
    ControlDefinition& strip = add_control(maker, part, ControlKind::menu_strip, make_rect(0, 0, height, maker.page.width));
    strip.title_offset = 3;
    while (!part.words.empty())
        strip.menu_ids.push_back(int16_t(take_number(part, 1, INT16_MAX)));
    if (strip.menu_ids.size() > 5)
        fail(part.line, "a strip has at most five menus");
    return height;
}

}  // namespace

Rect grown(Rect rect, int by)
{
    // A negative inset moves the edges outwards.
    mtb_inset_rect(rect, -by, -by);
    return rect;
}

ControlDefinition& add_control(PageMaker& maker, const Part& part, ControlKind kind, const Rect& bounds, int item_number)
{
    constexpr size_t longest_tip = 63;
    // An empty binding is allowed, for parts that show no value.
    if (!part.binding.empty() && !is_binding_name(part.binding))
        fail(part.line, "[" + part.binding + "] is no binding");
    if (part.tip.size() > longest_tip)
        fail(part.line, "the tip is longer than 63 bytes");
    ControlDefinition& control = maker.page.controls.emplace_back();
    control.kind = kind;
    // Zero stands for no number given, so it can't be asked for. A number that is given leaves
    // next_item alone, and the caller has to keep it apart from those handed out here.
    control.item_number = item_number ? int16_t(item_number) : maker.next_item++;
    control.state_number = maker.page.state_number;
    control.flags = control_takes_clicks;
    // Both start out equal; callers widen visible_bounds where a label or an outline goes beyond
    // the control.
    control.bounds = control.visible_bounds = bounds;
    control.binding = part.binding;
    control.tip_text = part.tip;
    return control;
}

std::string command_of(const Part& part, std::string_view verb)
{
    constexpr std::string_view current = "Current ";
    if (!part.command.empty())
        return part.command;
    if (verb.empty() || part.binding.empty())
        fail(part.line, part.kind + " needs a <command>");
    // "Set" and a binding "Current Tool" make "Set Tool"; other bindings are used whole.
    return std::string(verb) + " " + part.binding.substr(part.binding.starts_with(current) ? current.size() : 0);
}

int natural_width(const Part& part)
{
    constexpr int character_width = 6, margins = 20, widest_number = 4 * character_width;
    // atoi reports no error and gives 0 for a word that is no number. The real check comes when
    // the part is made.
    if ((part.kind == "area" || part.kind == "picker") && !part.words.empty())
        return std::atoi(part.words[0].c_str());
    const int text = part.texts.empty() ? 0 : int(part.texts[0].size()) * character_width;
    // Six pixels for each byte. A check box "Wrap" asks for 24 + 20 = 44, a fixed text "Wrap" for
    // 24, and one with a binding for 48, as a number of up to four digits has to fit.
    return text + (part.kind != "text" ? margins : part.binding.empty() ? 0 : widest_number);
}

int add_part(PageMaker& maker, Part part, const Place& place)
{
    static constexpr struct Kind { std::string_view word; int (*add)(PageMaker&, Part&, const Place&); } kinds[] = {
        {"slider", add_slider}, {"popup", add_popup}, {"check", add_check}, {"radio", add_radio}, {"field", add_field},
        {"text", add_text}, {"button", add_button}, {"list", add_list}, {"bounds", add_bounds}, {"steps", add_steps},
        {"line", add_line}, {"strip", add_strip},
    };
    const Kind* kind = std::ranges::find(kinds, part.kind, &Kind::word);
    // The part is this function's own copy, so what is taken out of it is not missing from the
    // caller's.
    const int height = kind != std::end(kinds) ? kind->add(maker, part, place) : add_picture_part(maker, part, place);
    if (height < 0)
        fail(part.line, "\"" + part.kind + "\" is no kind of part");
    expect_all_taken(part);
    return height;
}
