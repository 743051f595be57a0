#pragma once
#include "platform/base/geometry.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

// Menus of the bar, submenus and popups. Items count from 1; item 0 means the whole menu.

namespace canvora {

struct MenuItem {
    std::string text;           // "-" is a line
    char32_t key = 0;           // shortcut with Command; 0 if none
    int16_t submenu = 0;        // menu id
    bool enabled = true, checked = false;
    int command = 0;            // what the program runs for it, by its own numbers; 0 nothing
};

struct Menu {
    int16_t id = 0;
    std::string title;
    std::vector<MenuItem> items;
    bool enabled = true;
    int width = 0, height = 0;  // after mtb_calc_menu_size
};

// From the 'MENU' resource; the same id gives the same menu. Null when missing.
Menu* mtb_get_menu(int16_t id);
std::unique_ptr<Menu> copy_menu_resource(int16_t id);   // a popup's own, fresh copy
Menu* mtb_new_menu(int16_t id, std::string_view title);     // an empty one, for items that are found at run time
void mtb_dispose_menu(Menu* menu);

// Before: -1 submenu or popup, 0 the end of the bar, else the id of the menu it goes before.
void mtb_insert_menu(Menu* menu, int16_t before);
void mtb_delete_menu(int16_t id);               // takes it out again
Menu* mtb_get_menu_handle(int16_t id);          // searches the inserted menus
const std::vector<Menu*>& menu_bar_menus();

int mtb_count_menu_items(const Menu* menu);
void append_menu_item(Menu* menu, MenuItem item);
void insert_menu_item(Menu* menu, MenuItem item, int after);
std::string mtb_get_menu_item_text(const Menu* menu, int item);
void mtb_set_menu_item_text(Menu* menu, int item, std::string_view text);   // verbatim
void mtb_check_menu_item(Menu* menu, int item, bool on);
void mtb_enable_menu_item(Menu* menu, int item);            // for menus that name no commands
void mtb_disable_menu_item(Menu* menu, int item);
bool mtb_is_menu_item_enabled(const Menu* menu, int item);

void mtb_calc_menu_size(Menu* menu);
void mtb_draw_menu_bar();
void mtb_highlight_menu(int16_t id);            // 0: none

// A choice, or {0, 0}. Disabled items are never returned.
struct MenuChoice {
    int16_t menu = 0, item = 0;
    bool operator==(const MenuChoice&) const = default;
};
MenuChoice mtb_menu_select(Point global);       // opens on press-drag-release and on click
MenuChoice menu_select_by_keyboard();           // Alt or F10
MenuChoice mtb_menu_key(char32_t character);
// `item` lies under the pointer when the menu opens.
MenuChoice mtb_popup_menu_select(Menu* menu, int top, int left, int item);

// Runs before the menus are looked at, so that items are as they should be.
extern void (*before_menu_use)();

}  // namespace canvora
