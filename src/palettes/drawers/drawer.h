#pragma once
#include "palettes/kit/layouts.h"
#include "palettes/kit/palette.h"

#include <span>
#include <string_view>

// A drawer shows the items of the open library of one kind. Closed, it is a row of slots with the
// items used last; open, a grid of all of them on a page that exists only meanwhile.

namespace canvora {

constexpr int drawer_icon_size = 40;

struct DrawerItem : DrawerItemDefinition {
    std::shared_ptr<Pic> picture;
    PaletteObject* open_button = nullptr;   // while the drawer is open
    PaletteObject* slot_button = nullptr;
};

struct Drawer : DrawerDefinition {
    std::vector<DrawerItem> items;          // in the order of the library
    RadioButtonGroup* icon_group = nullptr;     // of the slots
    PaletteObject* toggle = nullptr;
    PaletteObject* name_popup = nullptr;

    bool is_open = false;                   // the rest counts only then
    int16_t rows_shown = 0, open_height = 0;
    int16_t return_page = 0;
    int16_t last_moved_item = 0;            // controls up to this number have moved to the drawer's page
};

struct LibraryEntry {
    std::string name;
    std::shared_ptr<Pic> icon;              // of any size, or null
};

// What a feature supplies for the drawers of its kind. Items count from 1.
struct DrawerKind {
    std::string_view name;                  // "Paper"
    uint32_t item_type = 0;                 // of their resources
    std::string_view library_command;       // "Open Paper Library"
    std::vector<LibraryEntry> (*list)() = nullptr;
    int (*current)() = nullptr;             // 0: none of them, or something else is used in its place
    void (*choose)(int id) = nullptr;       // the user chose it: makes it current, and records that

    // For items that are dragged into pictures: the outline to show, and the drop. Points are global.
    Rect (*drag_outline)(const DrawerItem& item) = nullptr;
    void (*drop)(const DrawerItem& item, Point where) = nullptr;
};
void register_drawer_kind(const DrawerKind& kind);      // copied
const DrawerKind* find_drawer_kind(std::string_view name);

// The first filling, once its controls are built. Saved slots that name no item are ignored.
void fill_drawer(Drawer& drawer, std::span<const SavedSlot> saved_slots);
Drawer* find_library_drawer(std::string_view kind_name);
bool is_over_drawer(std::string_view kind_name, Point global);      // in a palette that shows it, open or closed
// After its library changed; null does nothing. Without `kept_slots`, each slot keeps the item of its name. Slots that stay
// free get the first items.
void refresh_library_drawer(Drawer* drawer, std::span<const SavedSlot> kept_slots = {});

// Shows the item as the current one, in a slot and in the name popup. Chooses nothing.
void show_drawer_item(Drawer& drawer, int id);

// The popup [Current Paper] names the current item of the drawer "Paper". Returns null for other popups.
const DrawerKind* drawer_kind_of_popup(const PaletteObject& popup);
void fill_name_popup(PaletteObject& popup);         // puts the names of the drawer's items before the menu's own

// All return null when there is none, also for a null drawer.
DrawerItem* find_drawer_item(Drawer* drawer, int id);
DrawerItem* find_drawer_item_by_name(Drawer* drawer, std::string_view name);
DrawerItem* find_drawer_item_in_slot(Drawer* drawer, int slot);
DrawerItem* find_item_of_button(Drawer* drawer, const PaletteObject& button);   // its slot, or its cell of the grid
Drawer* drawer_of_button(const PaletteObject& button);

// These show the item and then choose it, as the user does. Choosing may refill the drawer.
void select_drawer_item(Drawer& drawer, DrawerItem& item);      // takes the slot used least recently if it has none
void drop_item_on_slot(Drawer& drawer, DrawerItem& item, DrawerItem& slot_item);    // unless that one is locked

void age_drawer_slots(Drawer& drawer, int used_slot);
void toggle_slot_lock(Drawer& drawer, DrawerItem& item);        // one slot always stays unlocked

Drawer* shown_open_drawer(const PaletteRecord& palette);    // null while none of its drawers is open
void open_drawer(PaletteRecord& palette, bool palette_level);
void close_drawer(PaletteRecord& palette, bool palette_level);
void close_open_drawer(PaletteRecord& palette);         // whichever it shows, if any
bool drawer_scroll_click(PaletteObject& bar, Event& event);
void scroll_open_drawer(PaletteRecord& palette, int rows);      // positive: towards the first items, at the bottom

}  // namespace canvora
