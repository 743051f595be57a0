#include "palettes/windows/torn_off_pages.h"

#include "foundation/basics/rects.h"
#include "foundation/dialogs/messages.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/construction.h"
#include "palettes/windows/free_places.h"
#include "palettes/windows/palette_tips.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/typed_entry.h"
#include "picture/tiles/tile_pool.h"
#include "platform/controls/controls.h"
#include "platform/windows/screen.h"

#include <algorithm>
#include <utility>

namespace canvora {

static constexpr int strip_height = 14;

static bool has_menu(const PaletteState& page) { return page.menu_id != 0 && mtb_get_menu_handle(page.menu_id); }

// What the palette's own controls take above the page, less the room for the page's menu.
static int head_height(const PaletteRecord& home, const PaletteState& page)
{
    return home.height - (has_menu(page) ? strip_height : 0);
}

// Gives the page to another palette, `dv` lower, and hides its scroll bars there.
static void move_page(PaletteState& page, PaletteRecord& to, int dv)
{
    auto& states = page.palette->states;
    const auto place = std::ranges::find(states, &page, &std::unique_ptr<PaletteState>::get);
    to.states.push_back(std::move(*place));
    states.erase(place);
    page.palette = &to;
    for (const auto& control : page.objects) {
        control->palette = &to;
        move_control_to_its_window(*control);
        if (control->scroll_bar)
            control->scroll_bar->visible = false;
        lower_palette_object(*control, dv);
    }
    if (page.drawer) {
        offset_rect(page.drawer->strip, 0, dv);
        for (DrawerItem& item : page.drawer->items) {
            offset_rect(item.slot_rect, 0, dv);
            offset_rect(item.cell_rect, 0, dv);
        }
    }
    page.height = to_coordinate(page.height + dv);
    if (page.collapsed_height > 0)
        page.collapsed_height = to_coordinate(page.collapsed_height + dv);
}

static void add_menu_strip(PaletteRecord& palette, PaletteState& page)
{
    ControlDefinition strip;
    strip.kind = ControlKind::menu_strip;
    strip.flags = control_takes_clicks | control_added;
    strip.state_number = page.state_number;
    strip.bounds = strip.visible_bounds = make_rect(0, 0, strip_height, page.width);
    strip.menu_ids = {page.menu_id};
    strip.title_offset = 3;             // the title's text then begins at the margin of the page
    build_palette_object(strip, palette, &page);
}

static void enable_tab(const PaletteRecord& home, int state_number, bool on)
{
    PaletteObject* tab = find_page_tab(home, state_number);
    if (!tab)
        return;
    tab->disabled = !on;
    tab->raised = on;
    tab->selected = false;
    tab->flags |= control_takes_clicks;
    invalidate_control(*tab);
}

static Point place_on_screen(const Rect& wanted, int width)
{
    const Rect screen = screen_rect();
    return {to_coordinate(wanted.top > screen.bottom ? screen.bottom - 12 : wanted.top),
            to_coordinate(wanted.left + width > screen.right ? screen.right - 4 - width : wanted.left)};
}

PaletteRecord* tear_off_palette_state(PaletteRecord& palette, int state_number, const Rect& rect, bool snap)
{
    const int number = page_for_number(palette, state_number);
    PaletteState* page = number < first_drawer_page ? find_palette_state(palette, number) : nullptr;
    if (!page || palette.is_torn_off_page)
        return nullptr;
    const int head = head_height(palette, *page);
    const int height = (page->collapsed && page->collapsed_height > 0 ? page->collapsed_height : page->height) - head;
    const Point corner = place_on_screen(rect, page->width);
    auto owned = std::make_unique<PaletteRecord>();
    PaletteRecord& torn_off = *owned;
    torn_off.name = palette.name + ":" + page->name;
    torn_off.palette_id = int16_t(-palette.palette_id);
    torn_off.is_torn_off_page = true;
    torn_off.wide_frame = page->collapsed_height > 0;
    torn_off.width = page->width;
    torn_off.height = to_coordinate(height);
    torn_off.source_file = palette.source_file;
    open_palette_window(torn_off, make_rect(corner.v, corner.h, corner.v + height, corner.h + page->width));
    if (!torn_off.window) {
        show_message(not_enough_memory);
        return nullptr;
    }
    palette_ring.push_back(std::move(owned));

    if (palette.current_state_number % first_drawer_page == number)
        switch_palette_state(palette, 0, false);
    enable_tab(palette, number, false);
    move_page(*page, torn_off, -head);
    if (has_menu(*page))
        add_menu_strip(torn_off, *page);
    switch_palette_state(torn_off, number, true);
    keep_reachable(*torn_off.window);
    set_palette_visible(torn_off, true);
    if (snap)
        snap_palette_window(torn_off);
    return &torn_off;
}

void redock_palette_state(PaletteRecord& torn_off)
{
    PaletteRecord* home = torn_off.is_torn_off_page ? find_palette(-torn_off.palette_id) : nullptr;
    if (!home)
        return;
    set_palette_visible(torn_off, false);
    close_open_drawer(torn_off);
    PaletteState& page = *torn_off.current_state;
    std::erase_if(page.objects, [](const auto& control) {
        return control->kind == ControlKind::menu_strip && control->flags & control_added;
    });
    torn_off.current_state = nullptr;
    torn_off.current_state_number = 0;
    move_page(page, *home, head_height(*home, page));
    dispose_palette(torn_off);
    keep_memory_reserve();
    enable_tab(*home, page.state_number, true);
}

void show_palette_page(const PaletteRecord& placing, PaletteRecord& palette, int state_number)
{
    constexpr int offset = 16, gap = 4;
    if (PaletteRecord* shown = find_torn_off_page(palette.palette_id, state_number)) {
        select_window_object(shown->window);
        set_palette_visible(*shown, true);
        return;
    }
    const Point near = placing.window->origin;
    Point corner = {to_coordinate(near.v + offset), to_coordinate(near.h + offset)};
    // Pushed back from the edge of the screen, it would hide the menus that it came from.
    if (corner.h + palette.width > screen_rect().right)
        corner = {near.v, to_coordinate(std::max(near.h - palette.width - gap, 0))};
    const auto lies_there = [&](const auto& other) { return palette_visible(other.get()) && other->window->origin == corner; };
    while (std::ranges::any_of(palette_ring, lies_there))
        corner = {to_coordinate(corner.v + offset), to_coordinate(corner.h - offset)};
    if (PaletteRecord* page = tear_off_palette_state(palette, state_number, make_rect(corner.v, corner.h, 0, 0), false))
        move_clear_of_palettes(*page->window);
}

}  // namespace canvora
