/*
 * Keeps the items of library drawers and decides which of them fill the few slots. A feature
 * registers a kind with its callbacks; filling a drawer copies that kind's list into items, puts
 * saved items back into their slots and hands free slots to the items that follow. Showing an item
 * marks its slot, first taking over the unlocked slot with the highest age if it has none, and
 * choosing then goes through the kind. Refilling replaces the items, so item pointers and
 * references don't survive it, and an open drawer is closed around it.
 */
#include "palettes/drawers/drawer.h"

#include "foundation/dialogs/messages.h"
#include "palettes/kit/bindings.h"
#include "palettes/kit/construction.h"
#include "platform/controls/menus.h"
#include "platform/windows/windows.h"

#include <algorithm>
#include <utility>

// The items of drawers, and which of them stand in the slots. open_drawer.cpp has the grid.

namespace canvora {

static constexpr size_t most_items = 30000;     // item numbers of their buttons have 16 bits

// Pointers from find_drawer_kind lead into this vector, so a later registration can leave them
// dangling. The names are only views, and their text must outlive the entries.
static std::vector<DrawerKind> kinds;

// A second registration under the same name replaces the first.
void register_drawer_kind(const DrawerKind& kind)
{
    std::erase_if(kinds, [&](const DrawerKind& other) { return other.name == kind.name; });
    kinds.push_back(kind);
}

const DrawerKind* find_drawer_kind(std::string_view name)
{
    const auto found = std::ranges::find(kinds, name, &DrawerKind::name);
    return found == kinds.end() ? nullptr : &*found;
}

// Finding drawers and items

namespace {
// For a drawer of the palette itself, `page` is that palette; refresh_library_drawer tells the
// palette level by this. Both are null when nothing matches.
struct DrawerPlace {
    PaletteRecord* palette = nullptr;
    PageContent* page = nullptr;        // where it belongs, also while it is open
};
}  // namespace

// The first match wins, and a palette's own drawer comes before those of its pages.
static DrawerPlace find_drawer_place(auto matches)
{
    for (PaletteRecord* palette : all_palettes()) {
        if (palette->drawer && matches(*palette->drawer))
            return {palette, palette};
        for (const auto& page : palette->states) {
            if (page->drawer && matches(*page->drawer))
                return {palette, page.get()};
        }
    }
    return {};
}

static DrawerPlace place_of(const Drawer& drawer)
{
    return find_drawer_place([&](const Drawer& other) { return &other == &drawer; });
}

Drawer* find_library_drawer(std::string_view kind_name)
{
    const DrawerPlace place = find_drawer_place([&](const Drawer& drawer) { return drawer.kind_name == kind_name; });
    return place.page ? place.page->drawer.get() : nullptr;
}

bool is_over_drawer(std::string_view kind_name, Point global)
{
    const Drawer* drawer = find_library_drawer(kind_name);
    Window* window = nullptr;
    mtb_find_window(global, window);
    return drawer && drawer->toggle && window == drawer->toggle->palette->window && control_is_shown(*drawer->toggle);
}

static DrawerItem* find_item(Drawer* drawer, auto matches)
{
    if (!drawer)
        return nullptr;
    const auto found = std::ranges::find_if(drawer->items, matches);
    return found == drawer->items.end() ? nullptr : &*found;
}

// Ids are positions plus one, as list_items_of_library gives them: id 3 is items[2].
DrawerItem* find_drawer_item(Drawer* drawer, int id)
{
    return drawer && id >= 1 && id <= int(drawer->items.size()) ? &drawer->items[size_t(id) - 1] : nullptr;
}

DrawerItem* find_drawer_item_by_name(Drawer* drawer, std::string_view name)
{
    return find_item(drawer, [&](const DrawerItem& item) { return item.name == name; });
}

DrawerItem* find_drawer_item_in_slot(Drawer* drawer, int slot)
{
    return find_item(drawer, [&](const DrawerItem& item) { return item.in_slot && item.slot == slot; });
}

DrawerItem* find_item_of_button(Drawer* drawer, const PaletteObject& button)
{
    return find_item(drawer, [&](const DrawerItem& item) {
        return item.slot_button == &button || item.open_button == &button;
    });
}

Drawer* drawer_of_button(const PaletteObject& button) { return button.group ? button.group->drawer : nullptr; }

// Slots

static void show_lock(const DrawerItem& item)
{
    PaletteObject& button = *item.slot_button;
    button.flags = item.locked ? button.flags | control_locked_slot : button.flags & ~control_locked_slot;
    invalidate_control(button);
}

// In the grid, the items that stand in slots are dim.
static void update_open_button(const DrawerItem& item)
{
    if (!item.open_button)
        return;
    item.open_button->disabled = item.in_slot;
    invalidate_control(*item.open_button);
}

// The button must be free, because an item that still points to it isn't told. replace_in_slot
// therefore detaches the old item first.
static void put_into_slot(DrawerItem& item, PaletteObject& button)
{
    item.in_slot = true;
    item.slot = button.index;
    item.slot_rect = button.bounds;
    item.slot_button = &button;
    item.age = 0;
    button.pictures[main_picture] = item.picture;
    button.chosen = int16_t(item.id - 1);
    button.disabled = false;
    show_lock(item);
    update_open_button(item);
}

static void replace_in_slot(DrawerItem& leaving, DrawerItem& item)
{
    PaletteObject& button = *std::exchange(leaving.slot_button, nullptr);
    leaving.in_slot = leaving.locked = false;
    leaving.slot = -1;
    update_open_button(leaving);
    put_into_slot(item, button);
}

// Age counts the uses of other slots since the slot's own. With ages 0, 1 and 2, using the third
// slot gives 1, 2 and 0.
void age_drawer_slots(Drawer& drawer, int used_slot)
{
    for (DrawerItem& item : drawer.items) {
        if (item.in_slot)
            item.age = item.slot == used_slot ? 0 : to_coordinate(item.age + 1);
    }
}

void toggle_slot_lock(Drawer& drawer, DrawerItem& item)
{
    // Only locking is limited: with 6 columns, a sixth lock is refused once 5 items are locked.
    // That leaves assign_drawer_icon_slot a slot to give away.
    if (!item.locked && std::ranges::count(drawer.items, true, &DrawerItem::locked) >= drawer.columns - 1)
        return;
    item.locked = !item.locked;
    show_lock(item);
}

// Gives the item the slot that was used least recently. Returns false when all are locked.
static bool assign_drawer_icon_slot(Drawer& drawer, DrawerItem& item)
{
    if (item.in_slot)
        return true;
    DrawerItem* oldest = nullptr;
    for (DrawerItem& other : drawer.items) {
        // Empty slots aren't considered: fill_drawer leaves one only when the items have run out,
        // and then they all have slots. On equal ages, the item earlier in the library goes.
        if (other.in_slot && !other.locked && (!oldest || other.age > oldest->age))
            oldest = &other;
    }
    if (!oldest)
        return false;
    replace_in_slot(*oldest, item);
    age_drawer_slots(drawer, item.slot);
    return true;
}

// Marks the slot as the current one, and as used last. Null marks none.
static void mark_slot(Drawer& drawer, PaletteObject* button)
{
    RadioButtonGroup* group = drawer.icon_group;
    // A slot that is already current and drawn selected isn't aged again.
    if (!group || (group->current_member == button && (!button || button->selected)))
        return;
    if (PaletteObject* before = std::exchange(group->current_member, button)) {
        before->selected = false;
        before->raised = before->flags & control_raised_look;
        invalidate_control(*before);
    }
    group->current_item = button ? button->index : -1;
    if (button) {
        button->selected = true;
        button->raised = false;
        invalidate_control(*button);
        age_drawer_slots(drawer, button->index);
    }
}

// An id outside the library, such as 0, marks no slot and gives the popup -1. Popup items count
// from 0 here, so id 3 is shown as 2.
void show_drawer_item(Drawer& drawer, int id)
{
    DrawerItem* item = find_drawer_item(&drawer, id);
    mark_slot(drawer, item && assign_drawer_icon_slot(drawer, *item) ? item->slot_button : nullptr);
    if (drawer.name_popup)
        show_popup_item(*drawer.name_popup, item ? id - 1 : -1);
}

static void show_current_item(Drawer& drawer)
{
    if (const DrawerKind* kind = find_drawer_kind(drawer.kind_name); kind && kind->current)
        show_drawer_item(drawer, kind->current());
}

// A choice that fails leaves the old item current, and the drawer shows that one again.
static void show_and_choose(Drawer& drawer, int id)
{
    show_drawer_item(drawer, id);
    // Choosing may refill the drawer and replace its items, so only the id is carried through, not
    // a reference to the item.
    if (const DrawerKind* kind = find_drawer_kind(drawer.kind_name); kind && kind->choose)
        kind->choose(id);
    show_current_item(drawer);
}

void select_drawer_item(Drawer& drawer, DrawerItem& item)
{
    const DrawerKind* kind = find_drawer_kind(drawer.kind_name);
    // Taken before any slot changes. Clicking the current item then only renews its age, but if
    // the kind reports something else as current, the item is chosen again.
    const bool is_current = item.in_slot && item.slot_button->selected && (!kind || !kind->current || kind->current() == item.id);
    if (item.in_slot)
        age_drawer_slots(drawer, item.slot);
    if (!assign_drawer_icon_slot(drawer, item))
        debug_message("LRU failure");
    else if (!is_current)
        show_and_choose(drawer, item.id);
}

void drop_item_on_slot(Drawer& drawer, DrawerItem& item, DrawerItem& slot_item)
{
    if (item.in_slot || !slot_item.in_slot || slot_item.locked)
        return;
    replace_in_slot(slot_item, item);
    age_drawer_slots(drawer, item.slot);
    show_and_choose(drawer, item.id);
}

// Filling

const DrawerKind* drawer_kind_of_popup(const PaletteObject& popup)
{
    constexpr std::string_view current = "Current ";
    const std::string_view binding = popup.binding;
    return binding.starts_with(current) ? find_drawer_kind(binding.substr(current.size())) : nullptr;
}

void fill_name_popup(PaletteObject& popup)
{
    const DrawerKind& kind = *drawer_kind_of_popup(popup);
    std::vector<MenuItem>& items = popup.menu->items;
    // Text without a bar stays whole, since npos is cut down to the size. This comes before the
    // names go in, so a bar in a library name survives.
    for (MenuItem& own : items)
        own.text.erase(std::min(own.text.find('|'), own.text.size()));      // the name of its command
    const Drawer* drawer = find_library_drawer(kind.name);
    if (!drawer)
        return;
    // The names must come first, so that id n sits at position n - 1; with 12 items, the menu's
    // own start at position 12.
    items.insert(items.begin(), drawer->items.size(), MenuItem{});
    for (size_t i = 0; i < drawer->items.size(); ++i) {
        const std::string& name = drawer->items[i].name;
        items[i].text = name == "-" ? "–" : name;       // a hyphen alone would be a line
    }
    if (kind.current)
        popup.chosen = int16_t(kind.current() - 1);
}

static std::shared_ptr<Pic> drawer_icon(std::shared_ptr<Pic> icon)
{
    if (!icon || icon->bounds == make_rect(0, 0, drawer_icon_size, drawer_icon_size))
        return icon;
    return resize_pic(*icon, drawer_icon_size, drawer_icon_size);
}

static void list_items_of_library(Drawer& drawer)
{
    const DrawerKind* kind = find_drawer_kind(drawer.kind_name);
    std::vector<LibraryEntry> entries = kind && kind->list ? kind->list() : std::vector<LibraryEntry>{};
    // The new items have no slots yet. The buttons still show the old ones until empty_slots
    // clears them.
    drawer.items.assign(std::min(entries.size(), most_items), DrawerItem{});
    for (size_t i = 0; i < drawer.items.size(); ++i) {
        drawer.items[i].id = int16_t(i + 1);
        drawer.items[i].name = std::move(entries[i].name);
        drawer.items[i].picture = drawer_icon(std::move(entries[i].icon));
    }
}

// Emptied, in their order on the page. The drawer must be closed.
static std::vector<PaletteObject*> empty_slots(Drawer& drawer, const PageContent& page)
{
    mark_slot(drawer, nullptr);
    std::vector<PaletteObject*> slots;
    for (int number = first_slot_item; number < first_slot_item + drawer.columns; ++number) {
        PaletteObject* button = find_palette_object(page, number);
        if (!button || button->kind != ControlKind::icon_button)
            continue;
        button->pictures[main_picture] = nullptr;
        // Disabled also marks the slot as free for the last pass of assign_slots.
        button->disabled = true;
        button->selected = false;
        button->flags &= ~control_locked_slot;
        invalidate_control(*button);
        slots.push_back(button);
    }
    return slots;
}

// Returns the item that was saved as the current one, or 0.
static int assign_slots(Drawer& drawer, std::span<PaletteObject* const> slots, std::span<const SavedSlot> saved_slots)
{
    int current = 0;
    const bool all_fit = drawer.items.size() <= slots.size();       // in their order, without gaps
    for (size_t slot = 0; slot < std::min(slots.size(), saved_slots.size()); ++slot) {
        const SavedSlot& saved = saved_slots[slot];
        // A saved id counts only if the item's name also fits, where a name mark was saved. With
        // id 0 the name alone decides, and it is ignored when, say, 3 items fit into 6 slots:
        // those then go into slots 0 to 2 in library order.
        DrawerItem* item = find_item(&drawer, [&](const DrawerItem& other) {
            const bool has_name = saved.name_mark && saved.name_mark == mark_of_name(other.name);
            return !other.in_slot && (saved.id ? other.id == saved.id && (has_name || !saved.name_mark) : has_name && !all_fit);
        });
        if (!item)
            continue;
        put_into_slot(*item, *slots[slot]);
        // Replaces the 0 that put_into_slot has just set. The lock goes through toggle_slot_lock,
        // so that its limit holds for saved slots too.
        item->age = saved.age;
        if (saved_slots[slot].locked)
            toggle_slot_lock(drawer, *item);
        if (saved_slots[slot].selected)
            current = item->id;
    }
    // Slots that got no saved item take the next items without a slot. put_into_slot enables the
    // button, which marks it as taken.
    for (PaletteObject* button : slots) {
        DrawerItem* next = find_item(&drawer, [](const DrawerItem& item) { return !item.in_slot; });
        if (next && button->disabled)
            put_into_slot(*next, *button);
    }
    return current;
}

void fill_drawer(Drawer& drawer, std::span<const SavedSlot> saved_slots)
{
    const DrawerPlace place = place_of(drawer);
    if (!place.page) {
        debug_message("Can't find drawer");
        return;
    }
    list_items_of_library(drawer);
    const int saved_current = assign_slots(drawer, empty_slots(drawer, *place.page), saved_slots);
    if (drawer.name_popup) {
        refill_popup(*drawer.name_popup);
        refill_bound_popups(drawer.name_popup->binding);
    }
    // A kind that has no current item, such as the brush looks at the start, keeps it that way.
    const DrawerKind* kind = find_drawer_kind(drawer.kind_name);
    const int current = kind && kind->current ? kind->current() : 0;
    // Saved 4 and current 1: item 4 is chosen. Saved 4 and current 0: nothing is chosen, and no
    // slot is marked.
    if (saved_current && current && saved_current != current)
        show_and_choose(drawer, saved_current);
    else
        show_current_item(drawer);
}

// A change of the library gives its items other numbers.
static SavedSlots slots_by_name(Drawer& drawer)
{
    SavedSlots slots;
    for (size_t slot = 0; slot < slots.size(); ++slot) {
        // Id 0 makes assign_slots go by name. Nothing is saved as selected, so a refresh leaves
        // the current item to what the kind reports.
        if (const DrawerItem* item = find_drawer_item_in_slot(&drawer, int(slot)))
            slots[slot] = {0, false, item->locked, mark_of_name(item->name), item->age};
    }
    return slots;
}

void refresh_library_drawer(Drawer* drawer, std::span<const SavedSlot> kept_slots)
{
    if (!drawer)
        return;
    // Read before the refill, which drops the old items. `kept_slots` may point into this copy, so
    // it has to live as long.
    const SavedSlots now = slots_by_name(*drawer);
    if (kept_slots.empty())
        kept_slots = now;
    const DrawerPlace place = place_of(*drawer);
    // Remembered now, as closing clears is_open. The drawer has to be closed while it is filled,
    // and opens again at the same level.
    const bool open = place.palette && drawer->is_open, palette_level = place.page == place.palette;
    if (open)
        close_drawer(*place.palette, palette_level);
    fill_drawer(*drawer, kept_slots);
    if (open)
        open_drawer(*place.palette, palette_level);
}

}  // namespace canvora
