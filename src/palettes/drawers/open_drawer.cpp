/*
 * Opens, closes and scrolls a drawer by giving the palette a temporary page. Opening builds that
 * page with a frame, moves the slots and other numbered controls onto it, adds a button per item
 * and switches to it; closing moves the controls back, switches to the page it came from and
 * destroys the temporary one. Both directions rely on values stored in the drawer at opening: its
 * height, its return page and the highest control number that moved. A palette has at most one
 * open drawer, and the level says whether it belongs to the palette itself or to the page shown.
 */
#include "foundation/dialogs/adjust_menus.h"
#include "foundation/dialogs/messages.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/construction.h"
#include "palettes/windows/make_room.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/typed_entry.h"
#include "platform/controls/controls.h"

#include <algorithm>
#include <utility>

// An open drawer is a page of its own. The slots and what else stays in sight move to it from
// their home page, and back when it closes. The grid fills from its bottom row up.

namespace canvora {

namespace {

constexpr int rail = 4;                 // at the left, right and bottom of the open area
constexpr int library_button_text = 266;

// Rounds up: 13 items in 6 columns give (13 + 5) / 6 = 3 rows, and an empty library gives 0. The
// columns must be at least 1, which open_drawer checks.
int row_count(const Drawer& drawer) { return (int(drawer.items.size()) + drawer.columns - 1) / drawer.columns; }
bool scrolls(const Drawer& drawer) { return row_count(drawer) > drawer.rows_shown; }

Rect open_area(const Drawer& drawer)
{
    const Rect& strip = drawer.strip;
    return make_rect(strip.bottom, strip.left, strip.bottom + drawer.open_height, strip.right);
}

// All others make way for the open area.
bool stays_in_place(const PaletteObject& control)
{
    using enum ControlKind;
    return control.kind == icon_button || control.kind == picture_toggle || control.kind == bevelled_frame ||
           control.kind == menu_strip;
}

// Grid buttons are numbered from last_moved_item + 1, so they don't count as moved and stay on the
// page that is destroyed.
bool moves_with_drawer(const PaletteObject& control, const Drawer& drawer)
{
    return control.kind == ControlKind::menu_strip ||
           (control.item_number > 0 && control.item_number <= drawer.last_moved_item);
}

// A null `to` means the palette itself, with state number 0. Closing passes the negative height,
// which undoes the shift as long as height and last_moved_item are unchanged since opening.
void move_controls(const Drawer& drawer, PaletteRecord& palette, PageContent& from, PaletteState* to, int dv)
{
    // Collected first, because taking a control out changes the list being walked.
    std::vector<PaletteObject*> moving;
    for (const auto& control : from.objects) {
        if (moves_with_drawer(*control, drawer))
            moving.push_back(control.get());
    }
    for (PaletteObject* control : moving) {
        add_palette_object(palette, to, take_palette_object(*control));
        control->state_number = to ? to->state_number : 0;
        if (!stays_in_place(*control))
            lower_palette_object(*control, dv);
    }
}

ControlDefinition part(const PaletteState& page, ControlKind kind, const Rect& bounds, uint32_t flags = 0)
{
    ControlDefinition control;
    control.kind = kind;
    control.state_number = page.state_number;
    control.bounds = control.visible_bounds = bounds;
    control.flags = flags;
    return control;
}

PaletteObject* add(PaletteState& page, const ControlDefinition& control)
{
    return build_palette_object(control, *page.palette, &page);
}

void add_scroll_bar(PaletteState& page, const Drawer& drawer)
{
    const Rect area = open_area(drawer);
    // With a library button the area has 33 pixels below the grid, so the divider lies right at
    // the grid's lower edge.
    const int divider = area.bottom - (drawer.has_library_button ? 33 : 2);
    const int bottom = area.bottom - (drawer.has_library_button ? 31 : rail);
    add(page, part(page, ControlKind::horizontal_groove, make_rect(divider, area.left + rail, divider + 2, area.right - rail)));
    ControlDefinition bar = part(page, ControlKind::scroll_bar, make_rect(area.top, area.right - 14, bottom, area.right - rail),
                                 control_takes_clicks);
    bar.click_name = drawer.kind_name;
    if (const PaletteObject* built = add(page, bar)) {
        Control& control = *built->scroll_bar;
        // Starts at the maximum, as the first items are at the bottom: 10 rows with 4 shown give 6
        // for both, and 6 - 6 puts row 0 lowest.
        control.max = control.value = row_count(drawer) - drawer.rows_shown;
        control.highlight = 0;
    }
}

void add_library_button(PaletteState& page, const Drawer& drawer)
{
    const Rect area = open_area(drawer);
    const int width = drawer.button_width > 0 ? drawer.button_width : 44;
    // A positive button_left counts from the left rail, a negative one from the right. With the
    // area's right edge at 200 and a width of 44, 0 gives 200 - 44 - 14 = 142, and -20 gives 200 -
    // 44 - 4 - 20 = 132.
    const int left = drawer.button_left > 0   ? area.left + rail + drawer.button_left
                     : drawer.button_left < 0 ? area.right - width - rail + drawer.button_left
                                              : area.right - width - 14;
    const Rect bounds = make_rect(area.bottom - 28, left, area.bottom - 8, left + width);
    ControlDefinition button = part(page, ControlKind::push_button, bounds, control_takes_clicks | control_raised_look);
    button.label = mtb_get_indexed_string(general_strings, library_button_text);
    button.raised = true;
    button.marker_bounds = make_rect(bounds.top - 2, bounds.left - 2, bounds.bottom + 6, bounds.right + 6);
    button.visible_bounds = button.marker_bounds;
    if (const DrawerKind* kind = find_drawer_kind(drawer.kind_name); kind && drawer.button_code == -1)
        button.command = kind->library_command;
    add(page, button);
    adjust_menus();                     // enables it by its command
}

void add_frame(PaletteState& page, const Drawer& drawer)
{
    using enum ControlKind;
    const Rect area = open_area(drawer);
    add(page, part(page, picture_area, area, control_drawer_ground));
    add(page, part(page, side_rail, make_rect(area.top, area.left, area.bottom, area.left + rail)));
    add(page, part(page, side_rail, make_rect(area.top, area.right - rail, area.bottom, area.right)));
    add(page, part(page, bottom_rail, make_rect(area.bottom - rail, area.left, area.bottom, area.right)));
    if (scrolls(drawer))
        add_scroll_bar(page, drawer);
    if (drawer.has_library_button)
        add_library_button(page, drawer);
}

void add_shadows(PaletteState& page, const Drawer& drawer)
{
    const Rect area = open_area(drawer);
    const int left = area.left + rail;
    add(page, part(page, ControlKind::top_shadow, make_rect(area.top, left, area.top + 19, area.right - rail)));
    add(page, part(page, ControlKind::left_shadow, make_rect(area.top, left, area.bottom - rail, area.left + 27)));
}

// `bottom_row` is the row of items that lies at the bottom of the area.
void place_item_buttons(Drawer& drawer, int bottom_row)
{
    const Rect area = open_area(drawer);
    // The result of scrolls() counts as 1 here. With a scroll bar and 6 columns, the last cell
    // ends 7 pixels further left, one for each column and one for the margin.
    const int column_pitch = drawer.pitch - scrolls(drawer), margin = rail - scrolls(drawer);
    for (DrawerItem& item : drawer.items) {
        // Take 6 columns, pitch 44, 3 rows shown and no scrolling: item 8 is in row 1, column 1,
        // so its cell ends 2 * 44 = 88 below the top and 2 * 44 + 4 = 92 from the left. Item 1, in
        // row 0, ends at 132, in the lowest row.
        const int row = (item.id - 1) / drawer.columns - bottom_row, column = (item.id - 1) % drawer.columns;
        const int bottom = area.top + (drawer.rows_shown - row) * drawer.pitch;
        const int right = area.left + (column + 1) * column_pitch + margin;
        item.cell_rect = make_rect(bottom - drawer_icon_size, right - drawer_icon_size, bottom, right);
        PaletteObject& button = *item.open_button;
        button.bounds = button.visible_bounds = item.cell_rect;
        mtb_inset_rect(button.visible_bounds, -2, -2);
        button.scrolled_out = row < 0 || row >= drawer.rows_shown;
    }
}

void add_item_buttons(PaletteState& page, Drawer& drawer)
{
    RadioButtonGroup& group = *page.groups.emplace_back(std::make_unique<RadioButtonGroup>());
    group.current_item = -1;
    group.first_item = int16_t(drawer.last_moved_item + 1);
    group.item_count = int16_t(drawer.items.size());
    group.flags = 2;                    // the width of a raised outline
    group.command = drawer.icon_group->command;
    group.drawer = &drawer;

    // The slots must already be on this page; the cells copy the outline of the first one.
    const PaletteObject* slot = find_palette_object(page, first_slot_item);
    const uint32_t outline = slot ? slot->flags & (control_sunken_outline | control_raised_outline) : 0;
    ControlDefinition button = part(page, ControlKind::icon_button, {}, control_takes_clicks | outline);
    for (DrawerItem& item : drawer.items) {
        button.index = button.chosen = int16_t(item.id - 1);
        button.item_number = to_coordinate(group.first_item + button.index);
        button.label = item.name;
        button.disabled = item.in_slot;
        item.open_button = &add_palette_object(*page.palette, &page, std::make_unique<PaletteObject>(button));
        item.open_button->group = &group;
        item.open_button->pictures[main_picture] = item.picture;
    }
    place_item_buttons(drawer, 0);
}

int drawer_page_height(const Drawer& drawer, const PageContent& home, bool palette_level)
{
    // A palette-level page keeps the height of its home and adds the open area. A page's own
    // drawer ends just below it: strip bottom 60, open height 141 and a popup 20 high give 60 +
    // 141 + 4 + 28 = 233.
    if (palette_level)
        return (home.collapsed && home.collapsed_height > 0 ? home.collapsed_height : home.height) + drawer.open_height;
    const int popup = drawer.name_popup ? rect_height(drawer.name_popup->bounds) + 8 : 0;
    return drawer.strip.bottom + drawer.open_height + rail + popup;
}

int last_item_to_move(const Drawer& drawer, const PageContent& home, bool palette_level)
{
    // Covers the slots, numbered on from first_slot_item, and the number after them if there is a
    // name popup. At palette level the highest number on the home page counts, so its numbered
    // controls move along.
    int last = first_slot_item + drawer.columns - (drawer.name_popup ? 0 : 1);
    for (const auto& control : home.objects)
        last = palette_level ? std::max<int>(last, control->item_number) : last;
    return last;
}

void show_toggle(const Drawer& drawer)
{
    if (!drawer.toggle)
        return;
    drawer.toggle->on = drawer.is_open;
    drawer.toggle->raised = !drawer.is_open;
}

}  // namespace

// open_drawer refuses while one is open, so the first found is the only one.
Drawer* shown_open_drawer(const PaletteRecord& palette)
{
    if (palette.drawer && palette.drawer->is_open)
        return palette.drawer.get();
    for (const auto& page : palette.states) {
        if (page->drawer && page->drawer->is_open)
            return page->drawer.get();
    }
    return nullptr;
}

void open_drawer(PaletteRecord& palette, bool palette_level)
{
    commit_entry_in(palette);
    if (shown_open_drawer(palette))
        return;
    PageContent* home = palette_level ? static_cast<PageContent*>(&palette) : palette.current_state;
    if (!home || !home->drawer) {
        debug_message("no drawer to open");
        return;
    }
    Drawer& drawer = *home->drawer;
    if (!drawer.icon_group || drawer.columns < 1) {
        debug_message("missing radio button group in drawer definition");
        return;
    }
    drawer.page_number = int16_t(first_drawer_page + (palette_level ? 0 : palette.current_state_number));
    drawer.rows_shown = int16_t(std::min<int>(row_count(drawer), drawer.max_rows));
    // Three rows of pitch 44 give 132 + 9 = 141, or 165 with the library button.
    drawer.open_height = to_coordinate(drawer.rows_shown * drawer.pitch + 9 + (drawer.has_library_button ? 24 : 0));
    drawer.return_page = palette.current_state_number;
    drawer.last_moved_item = int16_t(last_item_to_move(drawer, *home, palette_level));

    // The list may move as it grows, but the pages are held by pointers, so `home` stays valid.
    PaletteState& page = *palette.states.emplace_back(std::make_unique<PaletteState>());
    page.palette = &palette;
    page.state_number = drawer.page_number;
    page.name = palette.current_state ? palette.current_state->name : std::string();
    page.width = home->width;
    page.height = to_coordinate(drawer_page_height(drawer, *home, palette_level));
    add_frame(page, drawer);
    // Must come before add_item_buttons, which reads the outline from a slot on the new page.
    move_controls(drawer, palette, *home, &page, drawer.open_height);
    add_item_buttons(page, drawer);
    add_shadows(page, drawer);
    switch_palette_state(palette, drawer.page_number, true);
    drawer.is_open = true;              // only now, or the switch would close it
    make_room_for_palettes(palette);
    show_toggle(drawer);
}

void close_drawer(PaletteRecord& palette, bool palette_level)
{
    commit_entry_in(palette);
    Drawer* drawer = shown_open_drawer(palette);
    if (!drawer || palette_level != (drawer == palette.drawer.get()))
        return;
    PaletteState* page = palette.current_state;
    // Moved back before the page goes, or the slots would be destroyed with it.
    move_controls(*drawer, palette, *page, palette_level ? nullptr : find_palette_state(palette, drawer->return_page),
                  -drawer->open_height);
    for (DrawerItem& item : drawer->items)
        item.open_button = nullptr;
    drawer->is_open = false;
    show_toggle(*drawer);
    // is_open is already false here, so the switch doesn't try to close the drawer again. The page
    // is erased last, once the palette shows another.
    switch_palette_state(palette, drawer->return_page, true);
    std::erase_if(palette.states, [&](const auto& state) { return state.get() == page; });
}

void close_open_drawer(PaletteRecord& palette)
{
    if (const Drawer* drawer = shown_open_drawer(palette))
        close_drawer(palette, drawer == palette.drawer.get());
}

void scroll_open_drawer(PaletteRecord& palette, int rows)
{
    Drawer* drawer = shown_open_drawer(palette);
    if (!drawer || !scrolls(*drawer))
        return;
    for (const auto& control : palette.current_state->objects) {
        // Scroll bars that moved here from the home page aren't the drawer's own.
        if (!control->scroll_bar || moves_with_drawer(*control, *drawer))
            continue;
        Control& bar = *control->scroll_bar;
        mtb_set_control_value(&bar, bar.value + rows);
        // From value 6 of 6, rows = -2 gives 4 and so bottom row 2, two rows on to later items.
        place_item_buttons(*drawer, bar.max - bar.value);
        invalidate_palette_rect(palette, open_area(*drawer));
    }
}

bool drawer_scroll_click(PaletteObject& bar, Event& event)
{
    static PaletteRecord* palette = nullptr;
    palette = bar.palette;
    Control* control = nullptr;
    if (!mtb_find_control(event.where, palette->window, control))
        return false;
    // An arrow moves one row, the page areas two. Upward steps lower the value, which shows later
    // items. Repainting here lets the grid follow while the button is held.
    mtb_track_control(control, event.where, [](Control*, int part) {
        scroll_open_drawer(*palette, part == in_up_button ? -1 : part == in_down_button ? 1 : part == in_page_up ? -2 : 2);
        repaint_palettes();
    });
    scroll_open_drawer(*palette, 0);    // to where the thumb was left
    return true;
}

}  // namespace canvora
