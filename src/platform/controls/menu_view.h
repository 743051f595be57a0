#pragma once
#include "platform/controls/menus.h"
#include "platform/windows/screen.h"

#include <memory>

// How menus look and where their rows lie. Only the menu files use this.

namespace canvora {

// A menu on the screen. One that is higher than the desktop shows some of its rows and
// scrolls under the arrows at its ends.
struct OpenMenu {
    Menu* menu = nullptr;
    Rect place;                     // with outline, global
    int scroll = 0;                 // units scrolled out of sight at the top
    int chosen = 0;                 // highlighted item; 0 if none
    int submenu_item = 0;           // item whose submenu is open
    std::unique_ptr<ScreenLayer> layer;
};

// With the top of row `item` at `top` and the left outline at `left`, as far as the desktop allows.
OpenMenu open_menu(Menu* menu, int top, int left, int item);
void draw_menu(const OpenMenu& open);
void choose_item(OpenMenu& open, int item);     // draws the change, scrolls it into view
int item_at(const OpenMenu& open, Point global);
Rect item_rect(const OpenMenu& open, int item);     // global
int scroll_direction(const OpenMenu& open, Point global);   // -1 over the upper arrow, 1 over the lower one
void scroll_menu(OpenMenu& open, int units);

// The bar.
Rect menu_title_rect(const Menu* menu);
Menu* menu_title_at(Point global);

}  // namespace canvora
