/*
 * Makes the palette controls that show pictures: areas, pickers, icons, toggles, tabs, drawers and
 * tools. A picture is looked up by name among the resources compiled so far, and when its size
 * doesn't suit the control, a fitted copy is added to them as a resource of its own. Icons, tabs,
 * slots and tools are gathered in groups, where an index counts from the group's first item
 * number. Two things pass through the maker to later parts: the last picture, which `inside`
 * refers to, and the flag by which the popup after a drawer gives the slots their command and
 * binding.
 */
#include "palette_parts.h"

#include "palettes/kit/palette_format.h"

#include <algorithm>
#include <utility>

using namespace canvora;

// The parts of palettes that show pictures. Their pictures are signs, which are found by name.

namespace {

constexpr int icon_side = 24, icon_pitch = 30, icon_row_height = 32;
constexpr int16_t first_own_picture = 20000;
constexpr uint32_t panel_color = 0xCCCCCC;

// The id no_picture means that nothing was found. The pixels are four bytes each, row after row
// without gaps, and belong to the entry they were read from.
struct Sign {
    int16_t id = no_picture;
    int height = 0, width = 0;
    std::span<const uint8_t> pixels;
};

Sign find_sign(const Compiled& out, const std::string& name)
{
    // Entries are found by type and id, not by name, so this goes through them one by one and
    // takes the first that fits.
    for (const auto& [key, entry] : out.entries) {
        if (key.first != palette_picture_type || entry.name != name)
            continue;
        ByteReader in{entry.data};
        // Two 16-bit numbers come before the height and the width; sized_sign writes them as
        // zeros.
        skip_bytes(in, 4);
        const int height = read_i16(in), width = read_i16(in);
        return {key.second, height, width, in.rest};
    }
    return {};
}

Sign get_sign(const Compiled& out, const Part& part, const std::string& name)
{
    const Sign sign = find_sign(out, name);
    if (sign.id == no_picture)
        fail(part.line, "there is no sign \"" + name + "\"");
    return sign;
}

// The sign in the middle of a picture of this size, cut off or surrounded by the color of panels.
int16_t sized_sign(Compiled& out, const Part& part, const std::string& name, int height, int width)
{
    // The copy carries its size in its name, width first, so a later control of the same size
    // finds it instead of adding another. "marker" at 40 wide and 26 high becomes "marker 40 26".
    const std::string sized_name = name + " " + std::to_string(width) + " " + std::to_string(height);
    if (const Sign sized = find_sign(out, sized_name); sized.id != no_picture)
        return sized.id;
    const Sign sign = get_sign(out, part, name);
    // A sign that fits already is used as it is.
    if (sign.height == height && sign.width == width)
        return sign.id;
    ByteWriter data;
    for (const int side : {0, 0, height, width})
        write_i16(data, int16_t(side));
    for (int row = 0; row < height; ++row) {
        for (int column = 0; column < width; ++column) {
            // Half of the difference goes to each side. A sign 16 high in a picture 24 high starts
            // at row 4; one 30 high has an offset of -3, so row 0 shows its row 3 and three rows
            // are lost at either end. Of an odd difference, the odd pixel falls at the bottom and
            // the right when the sign is smaller.
            const int y = row - (height - sign.height) / 2, x = column - (width - sign.width) / 2;
            if (y >= 0 && y < sign.height && x >= 0 && x < sign.width)
                write_bytes(data, sign.pixels.subspan(size_t(y * sign.width + x) * 4, 4));
            else
                write_u32(data, panel_color);
        }
    }
    int16_t id = first_own_picture;
    // Ids that the texts have used themselves are passed over.
    while (out.entries.contains({palette_picture_type, id}))
        ++id;
    add_resource(out, palette_picture_type, id, data.bytes, part.line, sized_name);
    return id;
}

int16_t sign_for(PageMaker& maker, const Part& part, const std::string& name, const Rect& bounds)
{
    return sized_sign(maker.out, part, name, rect_height(bounds), rect_width(bounds));
}

Rect rect_at(int top, int left, int height, int width) { return make_rect(top, left, top + height, left + width); }
// Something wider than the cell starts at its left edge and runs over on the right.
int centered(const Place& place, int width) { return place.left + std::max(0, place.right - place.left - width) / 2; }

// Of an area or a picker. `row` gets the height of its row.
Rect take_picture_bounds(PageMaker& maker, Part& part, const Place& place, int& row)
{
    // Taken off first, so that the numbers that remain are the width and the height. The two are
    // the distance down and then to the right from the last picture.
    const std::vector<int> inside = take_numbers_after(part, "inside", 2);
    const int width = take_number(part, 1, largest_palette_side);
    const int height = take_option(part, "rest") ? maker.rest_height : take_number(part, 1, largest_palette_side);
    // A picture inside another takes up no height, since it lies in a row that has been counted.
    row = inside.empty() ? height + 8 : 0;
    if (!inside.empty())
        return rect_at(maker.last_picture.top + inside[0], maker.last_picture.left + inside[1], height, width);
    // Pictures that are inside another don't come here, so several in a row refer to the same
    // outer one.
    return maker.last_picture = rect_at(place.top + 3, centered(place, width), height, width);
}

int add_area(PageMaker& maker, Part& part, const Place& place)
{
    int row = 0;
    const bool plain = take_option(part, "plain");
    ControlDefinition& area = add_control(maker, part, ControlKind::picture_area, take_picture_bounds(maker, part, place, row));
    area.content_name = take_text(part);
    area.click_name = part.click_name;
    area.flags |= plain ? 0u : control_sunken_outline;
    area.visible_bounds = grown(area.bounds, 3);
    return row;
}

int add_picker(PageMaker& maker, Part& part, const Place& place)
{
    int row = 0;
    ControlDefinition& picker = add_control(maker, part, ControlKind::color_picker, take_picture_bounds(maker, part, place, row));
    const std::string name = take_text(part);
    // One name does three jobs: it says what is clicked, what is shown, and which sign is the
    // picture.
    picker.click_name = picker.content_name = name;
    picker.picture_ids[main_picture] = sign_for(maker, part, name, picker.bounds);
    picker.rebuilds_picture = name == "Color Triangle";
    if (!part.binding.empty()) {
        // The marker keeps its own size, so its sign is taken directly and not through sign_for.
        const Sign marker = get_sign(maker.out, part, name == "Horizontal Hue Picker" ? "hue marker" : "marker");
        picker.flags |= control_has_marker;
        picker.picture_ids[marker_picture] = marker.id;
        // Starts in the top left corner of the picker.
        picker.marker_bounds = rect_at(picker.bounds.top, picker.bounds.left, marker.height, marker.width);
    } else {                            // it shows no value, and so looks like a button
        picker.flags |= control_sunken_outline;
        picker.visible_bounds = grown(picker.bounds, 2);
    }
    return row;
}

GroupDefinition& add_group(PageMaker& maker, const Part& part, int first_item, int count, std::string command)
{
    // The groups are in a vector, so this reference holds until the next group is added.
    return maker.page.groups.emplace_back(GroupDefinition{0, int16_t(first_item), int16_t(count), 0,
                                                          true, command, part.click_name});
}

// The first that is made of a group is the chosen one, and stands for all in the binding.
ControlDefinition& add_icon(PageMaker& maker, Part& part, GroupDefinition& group, int index, const Rect& bounds, bool is_first)
{
    // The index counts from 0 within the group: tool 5, in a group that begins with item 1, has
    // index 4.
    ControlDefinition& icon = add_control(maker, part, ControlKind::icon_button, bounds, group.first_item + index);
    icon.index = int16_t(index);
    icon.flags |= control_sunken_outline;
    icon.visible_bounds = grown(bounds, 2);
    icon.selected = is_first;
    if (is_first)
        group.current_item = icon.index;
    else
        icon.binding.clear();
    return icon;
}

int add_icons(PageMaker& maker, Part& part, const Place& place)
{
    // Takes the words as a whole, so that none is left over for the check in add_part.
    const std::vector<std::string> names = std::exchange(part.words, {});
    // There is no gap after the last icon: three take 2 * 30 + 24 = 84 pixels, and in a cell 100
    // wide they start 8 from its left.
    const int count = int(names.size()), left = centered(place, (count - 1) * icon_pitch + icon_side);
    GroupDefinition& group = add_group(maker, part, maker.next_item, count, command_of(part, "Set"));
    // add_icon gives its own item numbers, which doesn't move next_item, so the numbers are set
    // aside here.
    maker.next_item += int16_t(count);
    for (int i = 0; i < count; ++i) {
        const Rect bounds = rect_at(place.top + 3, left + i * icon_pitch, icon_side, icon_side);
        ControlDefinition& icon = add_icon(maker, part, group, i, bounds, i == 0);
        icon.picture_ids[main_picture] = sign_for(maker, part, names[size_t(i)], bounds);
        icon.label = names[size_t(i)];
        icon.label[0] = char(std::toupper(icon.label[0]));
    }
    return icon_row_height;
}

int add_toggle(PageMaker& maker, Part& part, const Place& place)
{
    const std::string name = take_next_word(part, "the name of its sign");
    const Rect bounds = rect_at(place.top + 4, centered(place, icon_side), icon_side, icon_side);
    ControlDefinition& toggle = add_control(maker, part, ControlKind::picture_toggle, bounds);
    toggle.command = command_of(part, "Toggle");
    toggle.flags |= control_sunken_outline;
    toggle.visible_bounds = grown(bounds, 2);
    toggle.raised = true;
    toggle.picture_ids[main_picture] = sign_for(maker, part, name, bounds);
    // A toggle needs two signs: without the one whose name ends in " on" the part fails.
    toggle.picture_ids[on_picture] = sign_for(maker, part, name + " on", bounds);
    return icon_row_height;
}

// Pages that nobody has written get no tab.
int add_tabs(PageMaker& maker, Part& part, const Place& place)
{
    constexpr int top = 22, height = 26, gap = 4;
    std::vector<int> pages;
    while (!part.words.empty()) {
        if (const int page = take_number(part, 1, first_drawer_page - 1); maker.page_names.contains(page))
            pages.push_back(page);
    }
    if (pages.empty())
        return 0;
    // The group is as long as the highest page number, not as the number of tabs, because a tab's
    // index is its page less one. Pages 1, 2 and 4 give four item numbers and the indexes 0, 1 and
    // 3.
    GroupDefinition& group = add_group(maker, part, maker.next_item, std::ranges::max(pages), command_of(part, "Set"));
    group.flags = group_of_tabs;
    maker.next_item += group.item_count;
    // The gap is added because the last tab has none after it. Three tabs in 200 pixels get a
    // pitch of 204 / 3 = 68 and are 64 wide, which fills the cell.
    const int count = int(pages.size()), pitch = (place.right - place.left + gap) / count;
    int left = centered(place, count * pitch - gap);
    for (const int page : pages) {
        ControlDefinition& tab = add_icon(maker, part, group, page - 1, rect_at(top, left, height, pitch - gap),
                                          page == pages[0]);
        tab.label = maker.page_names[page];
        tab.picture_ids[main_picture] = sign_for(maker, part, "tab " + tab.label, tab.bounds);
        left += pitch;
    }
    // The tabs stand at a fixed height on the page, wherever the row begins. Taking off place.top
    // makes the next row start at 56.
    return top + height + 8 - place.top;
}

int add_drawer(PageMaker& maker, Part& part, const Place& place)
{
    constexpr int height = 60, slot_side = 40, first_slot_left = 14;
    if (maker.page.drawer)
        fail(part.line, "a page has only one drawer");
    DrawerDefinition& drawer = maker.page.drawer.emplace();
    drawer.kind_name = take_text(part);
    if (const std::vector<int> rows = take_numbers_after(part, "rows", 1); !rows.empty())
        drawer.max_rows = int16_t(rows[0]);
    drawer.items_can_be_dragged = take_option(part, "drags");
    drawer.drag_name = drawer.items_can_be_dragged ? drawer.kind_name : "";
    // The drawer's page number follows from that of the page it belongs to, so pages with
    // different state numbers get different drawers.
    drawer.page_number = first_drawer_page + maker.page.state_number;
    drawer.strip = make_rect(place.top, place.left - 2, place.top + height - 2, place.right + 2);
    drawer.button_width = 60;

    // The slots have fixed item numbers, outside next_item, and no command yet. name_drawer finds
    // them by the first number and fills in the command.
    GroupDefinition& slots = add_group(maker, part, first_slot_item, drawer.columns, {});
    for (int slot = 0; slot < drawer.columns; ++slot)
        add_icon(maker, part, slots, slot,
                 rect_at(place.top + 1, first_slot_left + slot * drawer.pitch, slot_side, slot_side), slot == 0);

    // Read for its height alone: the handle lies along the bottom of the strip and is as wide as
    // the strip. The pictures below are then fitted to that.
    const Sign closed = get_sign(maker.out, part, "drawer closed");
    const Rect bounds = rect_at(drawer.strip.bottom - closed.height, drawer.strip.left, closed.height, rect_width(drawer.strip));
    ControlDefinition& handle = add_control(maker, part, ControlKind::picture_toggle, bounds, drawer_toggle_item);
    handle.command = "Open Close Drawer";
    handle.hit_bounds = make_rect(place.top + 43, place.left, place.top + 58, place.right);     // easier to hit with a pen
    handle.tip_text = "All of the library";
    handle.flags |= control_over_texture;
    handle.raised = true;
    handle.picture_ids[main_picture] = sign_for(maker, part, "drawer closed", bounds);
    handle.picture_ids[on_picture] = sign_for(maker, part, "drawer open", bounds);
    // Set after the slots exist, because name_drawer expects to find them when the next popup is
    // made.
    maker.popup_names_drawer = true;
    return height;
}

}  // namespace

int add_picture_part(PageMaker& maker, Part& part, const Place& place)
{
    static constexpr struct Kind { std::string_view word; int (*add)(PageMaker&, Part&, const Place&); } kinds[] = {
        {"area", add_area}, {"picker", add_picker}, {"icons", add_icons}, {"toggle", add_toggle}, {"tabs", add_tabs},
        {"drawer", add_drawer},
    };
    const Kind* kind = std::ranges::find(kinds, part.kind, &Kind::word);
    // The minus one lets add_part report the unknown kind.
    return kind == std::end(kinds) ? -1 : kind->add(maker, part, place);
}

// A tool's number is its item number. Those of one cell are a stack besides.
int add_tools(PageMaker& maker, Part head, const std::vector<Row>& rows, int top)
{
    constexpr int left = 8, most_tools = 32;
    // Covers numbers 1 to 32 even if fewer tools are written, so a tool's number is its item
    // number.
    GroupDefinition tools = add_group(maker, head, 1, most_tools, command_of(head, "Set"));
    bool is_first = true;
    for (size_t row = 0; row < rows.size(); ++row) {
        for (size_t column = 0; column < rows[row].size(); ++column) {
            const Rect bounds = rect_at(top + int(row) * icon_pitch, left + int(column) * icon_pitch, icon_side, icon_side);
            int count = 0, number = 0;
            for (Part tool : rows[row][column]) {
                // A tool is written with its number in front, where other parts have their kind.
                // Putting it back among the words lets take_number read and check it.
                tool.words.insert(tool.words.begin(), tool.kind);
                // Keeps the number of the tool before while the new one is read. Tools 5, 6 and 7
                // may share a button, but 5 and 7 may not.
                const int before = std::exchange(number, take_number(tool, 1, most_tools));
                if (count++ > 0 && number != before + 1)
                    fail(tool.line, "tools that share a button have numbers that follow one another");
                // Binding and tip come from the head, the label and the sign from the tool. The
                // exchange makes the first tool of the whole grid the chosen one, not the first of
                // each button.
                ControlDefinition& icon = add_icon(maker, head, tools, number - 1, bounds, std::exchange(is_first, false));
                icon.label = take_text(tool);
                icon.picture_ids[main_picture] = sign_for(maker, tool, "tool " + std::to_string(number), bounds);
                expect_all_taken(tool);
            }
            // The last number and the count give the first: after 5, 6 and 7 the stack starts at 7
            // - 3 + 1 = 5.
            if (count > 1)
                add_group(maker, head, number - count + 1, count, tools.command).flags = group_is_stack;
        }
    }
    // Ends where the outline of the last row does, two pixels below its icons.
    return int(rows.size()) * icon_pitch - 4;
}
