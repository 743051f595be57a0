#pragma once
#include "platform/controls/menus.h"

#include <functional>
#include <span>

// A row of menu titles that the program draws itself, in a window. It works like the menu bar:
// the pointer and the arrow keys go from one title to the next.

namespace canvora {

struct StripTitle {
    Menu* menu = nullptr;
    Rect place;                 // global; the titles stand from left to right
};

// Opens the title nearest to the press. `highlight` is called with each menu that opens, and
// with null at the end.
MenuChoice menu_strip_select(std::span<const StripTitle> titles, Point press,
                             const std::function<void(const Menu*)>& highlight);

}  // namespace canvora
