/*
 * Converts a PaletteDefinition to and from its stored bytes. A Stream runs in one direction, and
 * next_palette leads it through the header, the palette's own groups, drawer and controls, and
 * then each page with its contents. For each record next_record makes a buffer of fixed size and
 * hands it to a function that names the fields; number, text, measure and the other helpers then
 * store or load each value, depending on the direction. Values out of range mark the record as
 * damaged, which stops reading but not writing. The checks made between records, on control kinds,
 * page numbers and drawer numbers, stop both.
 */
#include "palettes/kit/palette_format.h"

#include <algorithm>
#include <cstdlib>

namespace canvora {

namespace {

// Each field must end within its record, as the helpers index the buffer without a check of their
// own. In a group the last text starts at 90 and takes 64 bytes, which gives exactly 154.
constexpr size_t header_size = 142, group_size = 154, drawer_size = 208, drawer_item_size = 96, page_size = 116;
constexpr size_t control_kind_offset = 10;
constexpr size_t short_text = 32, long_text = 64;
constexpr size_t max_strip_titles = 5;
constexpr int max_drawer_columns = 7;       // a layout has room for so many slots

// One stored record. Each layout below is told once, and serves reading and writing alike.
// Bytes that no layout names are links and pointers of the program that wrote the file.
struct Record {
    std::vector<uint8_t> bytes;
    bool writing = false;
    bool damaged = false;
};

// The type of the value decides how many bytes are used, at most four, with the highest byte
// first. An int16_t of 300 is 0x012C and is stored as 01 2C; -1 becomes FF FF. Changing the type
// of a member therefore changes the stored layout.
template <class Number> void number(Record& record, size_t offset, Number& value)
{
    if (record.writing) {
        for (size_t i = 0; i < sizeof(Number); ++i)
            record.bytes[offset + i] = uint8_t(uint32_t(value) >> 8 * (sizeof(Number) - 1 - i));
    } else {
        ByteReader in{std::span(record.bytes).subspan(offset)};
        value = Number(read_big_endian(in, sizeof(Number)));
    }
}

// The value is a copy, so on reading whatever the file holds here is dropped.
template <class Number> void constant(Record& record, size_t offset, Number value) { number(record, offset, value); }

// A word that is -1 for "yes".
void minus_one_flag(Record& record, size_t offset, bool& value)
{
    // On reading, only -1 counts as true; any other word, even 1, gives false.
    int16_t word = value ? -1 : 0;
    number(record, offset, word);
    value = word == -1;
}

// Flags that share a byte are added with OR, which relies on the buffer starting at zero. With
// masks 0x04 and 0x02 both set, the byte becomes 6.
void bit(Record& record, size_t offset, uint8_t mask, bool& value)
{
    if (record.writing && value)
        record.bytes[offset] |= mask;
    value = record.bytes[offset] & mask;
}

void text(Record& record, size_t offset, std::string& value, size_t size = long_text)
{
    if (record.writing) {
        ByteWriter out;
        write_counted_string(out, value, size);
        std::ranges::copy(out.bytes, record.bytes.begin() + ptrdiff_t(offset));
    } else {
        ByteReader in{std::span(record.bytes).subspan(offset)};
        value = read_counted_string(in, size);
        // A text that can't be read spoils the whole record, but the fields after it are still
        // gone through.
        record.damaged |= in.failed;
    }
}

// Takes eight bytes: top, left, bottom, right. Sides may be negative down to -4096, and an empty
// rectangle with equal sides passes; only reversed sides are refused.
void rectangle(Record& record, size_t offset, Rect& rect)
{
    for (int16_t* side : {&rect.top, &rect.left, &rect.bottom, &rect.right}) {
        number(record, offset, *side);
        record.damaged |= std::abs(*side) > largest_palette_side;
        offset += 2;
    }
    record.damaged |= rect.top > rect.bottom || rect.left > rect.right;
}

// A value out of range is left in place and only marks the record. Code that uses it later in the
// same record, for example as a count, has to limit it itself.
void measure(Record& record, size_t offset, int16_t& value, int lowest = 0, int highest = largest_palette_side)
{
    number(record, offset, value);
    record.damaged |= value < lowest || value > highest;
}

// Takes six bytes: a 32-bit word that tells whether there is a picture, then the id. Reading goes
// by the id alone.
void picture(Record& record, size_t offset, int16_t& id)
{
    constant<int32_t>(record, offset, id == no_picture ? -1 : 0);
    number(record, offset + 4, id);
}

void font(Record& record, size_t offset, ControlDefinition& c)
{
    constexpr int largest_font_size = 127;
    number(record, offset, c.font);
    // A size of -1 passes too, next to 0 up to 127.
    measure(record, offset + 2, c.font_size, -1, largest_font_size);
}

// Where each kind keeps what most kinds have. 0: it has none.
constexpr struct KindLayout {
    ControlKind kind;
    uint16_t size, disabled, tip, command, binding, click_name, content_name;
} kind_layouts[] = {
    {ControlKind::color_picker, 378, 121, 122, 0, 250, 186, 314},
    {ControlKind::icon_button, 248, 100, 0, 0, 184, 0, 0},
    {ControlKind::shade_picture, 98, 0, 0, 0, 0, 0, 0},
    {ControlKind::picture_toggle, 318, 119, 126, 190, 254, 0, 0},
    {ControlKind::picture_area, 360, 102, 104, 0, 232, 168, 296},
    {ControlKind::slider, 322, 104, 126, 190, 254, 0, 0},
    {ControlKind::popup, 332, 139, 140, 204, 268, 0, 0},
    {ControlKind::bevelled_frame, 96, 0, 0, 0, 0, 0, 0},
    {ControlKind::text_readout, 232, 92, 0, 0, 104, 0, 0},
    {ControlKind::push_button, 306, 105, 0, 178, 242, 0, 0},
    {ControlKind::picture_button, 294, 98, 102, 166, 230, 0, 0},
    {ControlKind::color_fill, 230, 0, 102, 0, 0, 0, 0},
    {ControlKind::plain_picture_button, 226, 0, 98, 162, 0, 0, 0},
    {ControlKind::list, 350, 0, 94, 0, 222, 158, 286},
    {ControlKind::scroll_bar, 226, 0, 0, 0, 162, 98, 0},
    {ControlKind::choice_control, 300, 0, 108, 172, 236, 0, 0},
    {ControlKind::check_box, 294, 93, 102, 166, 230, 0, 0},
    {ControlKind::radio_button, 234, 94, 106, 0, 170, 0, 0},
    {ControlKind::menu_strip, 120, 0, 0, 0, 0, 0, 0},
    {ControlKind::numeric_field, 296, 0, 104, 168, 232, 0, 0},
};

// A kind that isn't in the table has the common fields only. They end with the label, at 60 + 32 =
// 92.
KindLayout layout_of(ControlKind kind)
{
    constexpr uint16_t decoration_size = 92;
    const auto found = std::ranges::find(kind_layouts, kind, &KindLayout::kind);
    return found != std::end(kind_layouts) ? *found : KindLayout{kind, decoration_size, 0, 0, 0, 0, 0, 0};
}

// Written strips keep at most five menus, and the longer list in the copy is cut to match.
void strip_fields(Record& r, ControlDefinition& c)
{
    number(r, 92, c.title_offset);
    measure(r, 94, c.title_width);
    int16_t titles = int16_t(std::min(c.menu_ids.size(), max_strip_titles));
    measure(r, 96, titles, 0, max_strip_titles);
    // When reading, the count may be a damaged one, so it is limited before it sizes the list: -3
    // gives 0 and 900 gives 5. The last id then ends at byte 108 of 120.
    c.menu_ids.resize(size_t(std::clamp<int>(titles, 0, max_strip_titles)));
    for (size_t i = 0; i < c.menu_ids.size(); ++i)
        number(r, 98 + 2 * i, c.menu_ids[i]);
}

// Offsets here must keep clear of the common fields below 92 and of those that kind_layouts gives
// for the same kind.
void kind_fields(Record& r, ControlDefinition& c)
{
    switch (c.kind) {
    case ControlKind::color_picker:
        picture(r, 92, c.picture_ids[main_picture]);
        picture(r, 98, c.picture_ids[marker_picture]);
        rectangle(r, 104, c.overlay_bounds);
        picture(r, 112, c.picture_ids[overlay_picture]);
        number(r, 120, c.rebuilds_picture);
        break;
    case ControlKind::icon_button:
        picture(r, 92, c.picture_ids[main_picture]);
        number(r, 98, c.raised);
        number(r, 99, c.selected);
        number(r, 102, c.index);
        number(r, 112, c.library_rec_id);
        number(r, 114, c.source_palette_id);
        break;
    case ControlKind::picture_toggle:
        for (size_t role = 0; role < picture_role_count; ++role)
            picture(r, 92 + 6 * role, c.picture_ids[role]);
        number(r, 116, c.on);
        number(r, 117, c.raised);
        // The opposite of the byte before it. Reading ignores it and takes `raised` from 117.
        constant(r, 118, !c.raised);
        break;
    case ControlKind::picture_area:
        // This kind stores the bare id without the word in front, so picture() doesn't fit.
        number(r, 96, c.picture_ids[main_picture]);
        minus_one_flag(r, 98, c.has_procedures);
        number(r, 100, c.raised);
        break;
    case ControlKind::slider:
        number(r, 106, c.slider_minimum);
        number(r, 110, c.slider_maximum);
        number(r, 114, c.slider_step);
        number(r, 122, c.display);
        // The width of the range must fit 32 bits as well. From -2000000000 to 2000000000 is
        // 4000000000, more than INT32_MAX, so it is refused; the subtraction is done in 64 bits so
        // as not to overflow itself.
        r.damaged |= c.slider_minimum > c.slider_maximum || int64_t(c.slider_maximum) - c.slider_minimum > INT32_MAX;
        break;
    case ControlKind::popup: {
        // Written as a second copy of the bounds. On reading it is checked like any rectangle and
        // then dropped.
        Rect popup = c.bounds;
        rectangle(r, 104, popup);
        rectangle(r, 112, c.title_bounds);
        number(r, 132, c.menu_id);
        constant(r, 134, true);         // its menu is enabled
        number(r, 136, c.menu_source);
        number(r, 138, c.shows_label);
        break;
    }
    case ControlKind::text_readout:
        font(r, 94, c);
        number(r, 100, c.color);
        text(r, 168, c.format);
        break;
    case ControlKind::push_button:
        constant(r, 96, no_picture);    // face and shadow are made when it is built
        constant(r, 102, no_picture);
        number(r, 104, c.raised);
        number(r, 106, c.tinted);
        font(r, 110, c);
        text(r, 114, c.label);
        break;
    case ControlKind::picture_button:
        minus_one_flag(r, 100, c.has_procedures);
        // The flag at 100 lies behind the picture's six bytes at 92, so this kind can share the
        // case below.
        [[fallthrough]];
    case ControlKind::shade_picture:
    case ControlKind::plain_picture_button:
        picture(r, 92, c.picture_ids[main_picture]);
        break;
    case ControlKind::color_fill:
        number(r, 92, c.color);
        number(r, 96, c.second_color);
        number(r, 100, c.split);
        break;
    case ControlKind::list:
    case ControlKind::scroll_bar:
        minus_one_flag(r, 92, c.has_procedures);
        break;
    case ControlKind::choice_control:
        // Must come before `chosen`, whose upper limit it sets: with 3 positions, 0 to 2 may be
        // chosen.
        measure(r, 96, c.positions, 2);
        measure(r, 94, c.chosen, 0, c.positions - 1);
        number(r, 102, c.marker_tag);
        number(r, 104, c.first_label_tag);
        break;
    case ControlKind::check_box:
        number(r, 92, c.on);
        font(r, 98, c);
        break;
    case ControlKind::radio_button:
        number(r, 93, c.on);
        number(r, 96, c.index);
        font(r, 102, c);
        break;
    case ControlKind::menu_strip:
        strip_fields(r, c);
        break;
    case ControlKind::numeric_field:
        font(r, 92, c);
        number(r, 96, c.minimum);
        number(r, 98, c.maximum);
        r.damaged |= c.minimum > c.maximum;
        break;
    default:
        break;
    }
}

// Handles what all kinds share, then the optional names at the places that the kind's layout
// gives, then the rest in kind_fields.
void control_fields(Record& r, ControlDefinition& c)
{
    number(r, 8, c.item_number);
    number(r, control_kind_offset, c.kind);
    number(r, 12, c.flags);
    number(r, 24, c.state_number);
    number(r, 26, c.link_tag);
    rectangle(r, 28, c.bounds);
    rectangle(r, 36, c.visible_bounds);
    rectangle(r, 44, c.hit_bounds);
    rectangle(r, 52, c.marker_bounds);
    text(r, 60, c.label, short_text);

    const KindLayout layout = layout_of(c.kind);
    if (layout.disabled)
        number(r, layout.disabled, c.disabled);
    const std::pair<uint16_t, std::string*> names[] = {
        {layout.tip, &c.tip_text}, {layout.command, &c.command}, {layout.binding, &c.binding},
        {layout.click_name, &c.click_name}, {layout.content_name, &c.content_name}};
    for (const auto& [offset, name] : names) {
        if (offset)
            text(r, offset, *name);
    }
    kind_fields(r, c);
}

void group_fields(Record& r, GroupDefinition& group)
{
    number(r, 8, group.current_item);
    number(r, 10, group.first_item);
    // Uses the default range of measure, so a group can have 0 to 4096 items.
    measure(r, 12, group.item_count);
    number(r, 14, group.flags);
    minus_one_flag(r, 24, group.runs_command);
    text(r, 26, group.command);
    text(r, 90, group.group_name);
}

// The item count isn't part of DrawerDefinition. The caller passes in the length of its list for
// writing, and gets back the stored count for reading.
void drawer_fields(Record& r, DrawerDefinition& drawer, int16_t& item_count)
{
    constexpr int largest_pitch = 256, most_rows = 16;
    measure(r, 2, drawer.columns, 1, max_drawer_columns);
    measure(r, 6, drawer.max_rows, 1, most_rows);
    measure(r, 10, drawer.pitch, 2, largest_pitch);
    bit(r, 13, 0x04, drawer.has_library_button);
    bit(r, 13, 0x02, drawer.items_can_be_dragged);
    rectangle(r, 30, drawer.strip);
    measure(r, 50, item_count, 0, INT16_MAX);
    number(r, 64, drawer.page_number);
    number(r, 66, drawer.button_code);
    number(r, 70, drawer.button_left);
    measure(r, 72, drawer.button_width);
    text(r, 76, drawer.kind_name);
    text(r, 140, drawer.drag_name);
}

void drawer_item_fields(Record& r, DrawerItemDefinition& item)
{
    number(r, 10, item.id);
    number(r, 12, item.locked);
    number(r, 14, item.in_slot);
    number(r, 16, item.age);
    // -1 is allowed besides the slots 0 to 6.
    measure(r, 18, item.slot, -1, max_drawer_columns - 1);
    picture(r, 20, item.picture_id);
    rectangle(r, 36, item.slot_rect);
    rectangle(r, 44, item.cell_rect);
    text(r, 52, item.name, short_text);
}

// How many records follow a palette's or a page's own.
struct Counts {
    int16_t groups = 0, has_drawer = 0, controls = 0;
};

void measure_fields(Record& r, size_t offset, PageMeasures& page)
{
    text(r, offset, page.name);
    measure(r, offset + 64, page.saved_width);
    measure(r, offset + 66, page.width, 1);
    measure(r, offset + 68, page.collapsed_height);
    measure(r, offset + 70, page.height);
}

void header_fields(Record& r, PaletteDefinition& palette, Counts& counts, int16_t& page_count)
{
    number(r, 8, palette.palette_id);
    number(r, 12, palette.wide_frame);
    number(r, 14, palette.own.collapsed);
    number(r, 15, palette.resizable);
    measure(r, 30, counts.controls, 0, INT16_MAX);
    // Pages stay below first_drawer_page, because next_drawer expects drawers to be numbered from
    // there on.
    measure(r, 40, page_count, 0, first_drawer_page - 1);
    measure(r, 50, counts.groups, 0, INT16_MAX);
    number(r, 52, palette.current_state_number);
    measure_fields(r, 62, palette.own);
    number(r, 138, counts.has_drawer);
    constant<int16_t>(r, 140, -1);      // the file that it was built from
}

void page_fields(Record& r, PageDefinition& page, Counts& counts)
{
    // Starts at 1. The palette's own contents have no stored number and keep the default of
    // PageDefinition.
    measure(r, 8, page.state_number, 1, first_drawer_page - 1);
    measure(r, 18, counts.groups, 0, INT16_MAX);
    measure(r, 28, counts.controls, 0, INT16_MAX);
    measure_fields(r, 34, page);
    number(r, 110, counts.has_drawer);
    number(r, 112, page.collapsed);
    number(r, 114, page.menu_id);
}

// The records of a palette in their order, read from `in` or written to `out`.
struct Stream {
    bool writing = false;
    ByteReader in;
    ByteWriter out;
};

// False when the record is cut off or damaged. Writing always goes on.
bool next_record(Stream& stream, size_t size, auto fields)
{
    Record record{std::vector<uint8_t>(size), stream.writing};
    if (!stream.writing)
        std::ranges::copy(read_bytes(stream.in, size), record.bytes.begin());
    fields(record);
    if (stream.writing)
        write_bytes(stream.out, record.bytes);
    return stream.writing || (!stream.in.failed && !record.damaged);
}

// The list grows record by record, so that a wrong count takes no memory.
template <class Item> bool next_records(Stream& stream, std::vector<Item>& items, int count, auto next)
{
    // When reading, each count has passed measure with 0 as its lowest value, so the cast doesn't
    // meet a negative one.
    for (size_t i = 0; i < size_t(count); ++i) {
        // Writing walks the items that exist; reading appends an empty one for `next` to fill.
        if (!next(stream.writing ? items[i] : items.emplace_back()))
            return false;
    }
    return true;
}

// The size of a control's record depends on its kind, which is stored inside that record. So the
// kind is read ahead, then the whole record, for example 322 bytes for a slider. An unknown kind
// has size 0 and ends the work in either direction.
bool next_control(Stream& stream, ControlDefinition& control)
{
    if (!stream.writing) {
        // A copy, so that skipping ahead leaves the stream at the start of the record.
        ByteReader ahead = stream.in;
        skip_bytes(ahead, control_kind_offset);
        control.kind = ControlKind(read_i16(ahead));
    }
    const size_t size = palette_object_size(control.kind);
    return size && next_record(stream, size, [&](Record& r) { control_fields(r, control); });
}

// The drawer's record comes first and its items follow directly. Its page number must be
// first_drawer_page plus the number of the page that it belongs to, so a drawer stored with state
// 3 has to carry first_drawer_page + 3.
bool next_drawer(Stream& stream, PageDefinition& page)
{
    if (!page.drawer)
        page.drawer.emplace();
    int16_t items = int16_t(page.drawer_items.size());
    return next_record(stream, drawer_size, [&](Record& r) { drawer_fields(r, *page.drawer, items); }) &&
           page.drawer->page_number == first_drawer_page + page.state_number &&
           next_records(stream, page.drawer_items, items, [&](DrawerItemDefinition& item) {
               return next_record(stream, drawer_item_size, [&](Record& r) { drawer_item_fields(r, item); });
           });
}

// For a page that is about to be read this gives zeros, which the record then replaces.
Counts counts_of(const PageDefinition& page)
{
    return {int16_t(page.groups.size()), page.drawer.has_value(), int16_t(page.controls.size())};
}

// The order of groups, drawer and controls is part of the format. Nothing in the stream marks
// where one list ends and the next begins, so only the counts keep them apart.
bool next_contents(Stream& stream, PageDefinition& page, const Counts& counts)
{
    const auto next_group = [&](GroupDefinition& group) {
        return next_record(stream, group_size, [&](Record& r) { group_fields(r, group); });
    };
    return next_records(stream, page.groups, counts.groups, next_group) &&
           (!counts.has_drawer || next_drawer(stream, page)) &&
           next_records(stream, page.controls, counts.controls, [&](ControlDefinition& c) { return next_control(stream, c); });
}

bool next_palette(Stream& stream, PaletteDefinition& palette)
{
    // Each state number may occur once. The page is already in the list when it is counted, so it
    // finds itself: a result of 1 is right, and 2 means that another page has the same number.
    const auto next_page = [&](PageDefinition& page) {
        Counts counts = counts_of(page);
        return next_record(stream, page_size, [&](Record& r) { page_fields(r, page, counts); }) &&
               std::ranges::count(palette.pages, page.state_number, &PageDefinition::state_number) == 1 &&
               next_contents(stream, page, counts);
    };
    Counts counts = counts_of(palette.own);
    int16_t pages = int16_t(palette.pages.size());
    return next_record(stream, header_size, [&](Record& r) { header_fields(r, palette, counts, pages); }) &&
           next_contents(stream, palette.own, counts) && next_records(stream, palette.pages, pages, next_page);
}

}  // namespace

// Kinds within the valid range that have no row in the table get 92 rather than 0.
size_t palette_object_size(ControlKind kind)
{
    return int(kind) >= 1 && int(kind) <= control_kind_count ? layout_of(kind).size : 0;
}

// Stops at the first record that fails and gives nothing at all, never a partly read palette.
// Bytes after the last record aren't looked at.
std::optional<PaletteDefinition> read_palette_definition(std::span<const uint8_t> data)
{
    Stream stream{false, {data}, {}};
    PaletteDefinition palette;
    if (!next_palette(stream, palette))
        return std::nullopt;
    return palette;
}

std::vector<uint8_t> write_palette_definition(const PaletteDefinition& palette)
{
    Stream stream{true, {}, {}};
    // The field functions take references that they may write to, and strip_fields can shorten a
    // list, so they work on a copy.
    PaletteDefinition copy = palette;
    return next_palette(stream, copy) ? std::move(stream.out.bytes) : std::vector<uint8_t>();
}

}  // namespace canvora
