#pragma once

namespace canvora {

inline bool menus_are_stale = true;     // cleared by update_menus

// Marks the menus as out of date: menu items and palette buttons are enabled, checked and
// named anew before the user sees or chooses one. Cheap.
inline void adjust_menus() { menus_are_stale = true; }

}  // namespace canvora
