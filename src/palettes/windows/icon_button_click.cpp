/*
 * Runs a press on an icon button from mouse down to the action. The press is first classified by
 * what the button stands for, then followed until the mouse is released or a stack of tools pops
 * out, with the button's look and a drag outline kept up to date. Where the press ended then
 * decides between choosing, dropping on a slot, dropping outside and the popup. The time and place
 * of the last release are kept between calls to recognise double clicks.
 */
#include "foundation/basics/rects.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/custom/button_gestures.h"
#include "palettes/custom/library_buttons.h"
#include "palettes/drawers/drawer.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/control_procs.h"
#include "palettes/windows/control_clicks.h"
#include "palettes/windows/palette_window.h"
#include "palettes/windows/torn_off_pages.h"
#include "platform/base/time.h"
#include "platform/controls/look.h"
#include "shell/tools/tool_buttons.h"

#include <cstdlib>
#include <optional>
#include <utility>

// Icon buttons carry most gestures of the palettes. A tab switches the page, or tears it off when
// it is dragged out. A held tool shows the others of its stack. An item of a drawer is chosen,
// dropped on a slot, into a picture or onto a custom palette; a held slot is locked.

namespace canvora {

namespace {

// What the button stands for, settled before the mouse is followed. Its pointers are borrowed, so
// it must not outlive the click.
struct Press {
    PaletteObject& button;
    Drawer* drawer = nullptr;           // with `item`, for a slot or a cell of the grid
    DrawerItem* item = nullptr;
    const DrawerKind* kind = nullptr;
    PaletteState* page = nullptr;       // that a tab would tear off
    std::optional<Rect> outline = {};   // shown outside the window, relative to the pointer

    // An item can have both a button in the grid and a slot button; this tells which of them was
    // pressed.
    bool is_cell() const { return item && item->open_button == &button; }
};

// With `held` the mouse is still down, so the popup can go on following it.
enum class Release { on_button, in_window, outside, held };

struct LastRelease {
    uint32_t tick = 0;
    Point where = {-100, -100};         // global
} last_release;

Point to_global(Point local)
{
    mtb_local_to_global(local);
    return local;
}

// The second half takes the rest, so odd sizes keep their full extent: a width of 33 runs from -16
// to 17.
Rect centered(int width, int height) { return make_rect(-height / 2, -width / 2, height - height / 2, width - width / 2); }

bool is_tab(const PaletteObject& button) { return button.group && button.group->flags & group_of_tabs; }

Press classify(PaletteObject& button)
{
    Press press{button};
    PaletteRecord& palette = *button.palette;
    press.drawer = drawer_of_button(button);
    press.item = find_item_of_button(press.drawer, button);
    if (press.item) {
        press.kind = find_drawer_kind(press.drawer->kind_name);
        // Items that can't be dragged get a plain outline of the button's size. For the others the
        // kind decides, and without its function there is no outline, which also rules out a drop
        // outside the window.
        if (!press.drawer->items_can_be_dragged)
            press.outline = centered(rect_width(button.bounds), rect_height(button.bounds));
        else if (press.kind && press.kind->drag_outline)
            press.outline = press.kind->drag_outline(*press.item);
    } else if (is_tab(button) && !button.selected) {
        // The selected tab doesn't get here, so it has no page to tear off. An index of 2 asks for
        // page 3.
        press.page = find_palette_state(palette, page_for_number(palette, button.index + 1));
        if (press.page) {
            // The pointer holds the new window by its title bar.
            const int width = press.page->width, top = look::palette_title_height / 2;
            // With a title bar of 12, a page 200 wide and 300 high and a palette height of 60,
            // this is top 6, left -100, bottom 246 and right 100: the contents, hanging below a
            // title bar whose middle is at the pointer.
            press.outline = make_rect(top, -width / 2, top + press.page->height - palette.height, width - width / 2);
        }
    }
    return press;
}

Rect outline_at(const Press& press, Point global)
{
    // A cell without an outline of its own still shows one of the button's size while it is
    // dragged inside the window.
    Rect rect = press.outline.value_or(centered(rect_width(press.button.bounds), rect_height(press.button.bounds)));
    offset_rect(rect, global.h, global.v);
    return rect;
}

void show_outline(const Press& press, Release place, Point global)
{
    // Within the window an outline appears for cells of the grid alone, since nothing else can be
    // dropped there.
    const bool shown = place == Release::outside ? press.outline && mtb_point_in_region(global, mtb_get_desktop_region())
                                                 : place == Release::in_window && press.is_cell();
    Rect rect = outline_at(press, global);
    // The title bar and border are added for display; tearing off gets the rectangle of the
    // contents.
    if (press.page)
        rect = make_rect(rect.top - look::palette_title_height, rect.left - 1, rect.bottom + 1, rect.right + 1);
    Region outline;
    if (shown)
        mtb_rect_region(outline, rect);
    show_drag_outline(outline);
}

// `pointer` is the local point of the press, and afterwards that of the release.
Release track(const Press& press, Point& pointer)
{
    // Follows the mouse in a loop of its own. Looks borrowed for the press, raised and disabled,
    // are put back or cleared at the end, before any action runs.
    constexpr uint32_t pop_out_ticks = 20, lock_ticks = 60;
    PaletteObject& button = press.button;
    const bool raised = std::exchange(button.raised, false);
    const uint32_t start = mtb_tick_count();
    bool may_lock = press.item && !press.is_cell();
    Release place = Release::on_button;
    set_pressed_look(button, true);
    for (bool down = true; down && place != Release::held;) {
        // The button is read before the position, so the last pass still takes in where the mouse
        // was released.
        down = mtb_still_down();
        const Point before = pointer;
        mtb_get_mouse(pointer);
        place = mtb_point_in_rect(pointer, button.bounds) ? Release::on_button
                : mtb_point_in_rect(pointer, button.palette->window->port_rect) ? Release::in_window : Release::outside;
        // The tab of a page is dimmed while the pointer is outside the window. Comparing the old
        // state with the new one invalidates it just when that changes.
        if (press.page && std::exchange(button.disabled, place == Release::outside) != (place == Release::outside))
            invalidate_control(button);
        set_pressed_look(button, place == Release::on_button);
        if (pointer != before)
            show_outline(press, place, to_global(pointer));

        // Time counts from the press, not from the pointer's return: whoever leaves the button and
        // comes back after 30 ticks has already held it for 30.
        const uint32_t held = down && place == Release::on_button ? mtb_tick_count() - start : 0;
        if (button.stack && held > pop_out_ticks)
            place = Release::held;
        // The exchange lets the lock toggle once per press, however long the button is held. A
        // release on the button afterwards still chooses the item.
        if (held > lock_ticks && std::exchange(may_lock, false))
            toggle_slot_lock(*press.drawer, *press.item);
        // The event loop doesn't run while this loop does, so the palettes are repainted here.
        repaint_palettes();
    }
    hide_drag_outline();
    button.raised = raised;
    button.disabled = false;
    invalidate_control(button);
    set_pressed_look(button, false);
    return place;
}

void drop_outside(const Press& press, Point global)
{
    if (!press.outline || !mtb_point_in_region(global, mtb_get_desktop_region()))
        return;
    // A page has no item and goes first. For an item, a drop function of its kind takes precedence
    // over the general drop.
    if (press.page)
        tear_off_palette_state(*press.button.palette, press.page->state_number, outline_at(press, global));
    else if (press.kind && press.kind->drop)
        press.kind->drop(*press.item, global);
    else if (press.item)
        drop_drawer_item(*press.drawer, *press.item, *press.button.palette, global);
}

void drop_in_window(const Press& press, Point local)
{
    if (!press.is_cell())
        return;
    // Slots have no order of preference: the first whose button holds the point gets the item, and
    // a drop between them does nothing.
    for (DrawerItem& other : press.drawer->items) {
        if (other.slot_button && mtb_point_in_rect(local, other.slot_button->bounds))
            return drop_item_on_slot(*press.drawer, *press.item, other);
    }
}

void make_current(PaletteObject& button)
{
    RadioButtonGroup& group = *button.group;
    // The group remembers the item even if it never shows a selection, so a later click can tell
    // that it is current.
    select_radio_item(group, button.item_number - group.first_item);
    button.selected = !(group.flags & group_never_selected);
    button.raised = false;
    invalidate_control(button);
}

void release_on_button(const Press& press, bool double_click, uint16_t modifiers)
{
    PaletteObject& button = press.button;
    PaletteRecord& palette = *button.palette;
    RadioButtonGroup* group = button.group;
    const bool current = group && group->current_member == &button;
    if (palette.is_custom) {
        // On a custom palette a double click does nothing more than its first click did. The
        // record is copied for the call, so it doesn't depend on the button staying in place.
        if (button.library_rec && !double_click)
            open_library_item_button(LibraryRec(*button.library_rec));
    } else if (double_click && current) {
        if (const GroupClick* action = group_click_proc(*group))
            action->click(group->current_item);
    } else if (press.item) {
        select_drawer_item(*press.drawer, *press.item);
    } else if (current && is_tab(button) && palette.current_state) {
        // A click on the tab of the page that is already open goes back to state 0.
        switch_palette_state(palette, 0, true);
    } else if (!group || group->runs_command) {
        // The group is updated first, because the command may free the button.
        if (group)
            make_current(button);
        run_control_command(button, modifiers);
    } else {
        make_current(button);
    }
}

}  // namespace

bool icon_button_click(PaletteObject& button, Event& event)
{
    constexpr uint32_t double_click_ticks = 15;
    constexpr int double_click_reach = 3;
    const Point start = to_global(event.where);
    // The gap runs from the last release to this press: after a release at tick 100, a press at
    // 115 counts and one at 116 doesn't. The pointer may stray by 2 pixels, but not by 3.
    const bool double_click = event.when - last_release.tick <= double_click_ticks &&
                              std::abs(start.h - last_release.where.h) < double_click_reach &&
                              std::abs(start.v - last_release.where.v) < double_click_reach;
    const Press press = classify(button);
    Point pointer = event.where;
    const Release place = track(press, pointer);
    // Noted before the action, so time spent in a command counts towards the gap before the next
    // press.
    last_release = {mtb_tick_count(), to_global(pointer)};
    switch (place) {
    case Release::on_button:
        release_on_button(press, double_click, event.modifiers);
        break;
    case Release::in_window:
        drop_in_window(press, pointer);
        break;
    case Release::outside:
        drop_outside(press, to_global(pointer));
        break;
    case Release::held:
        track_sub_tool_popup(Tool(button.item_number), to_global({button.bounds.top, button.bounds.left}));
        break;
    }
    return true;
}

}  // namespace canvora
