#pragma once
#include "platform/controls/menus.h"

#include <string>

// An arrangement is a layout that the user has named: where all palettes stand and what they show.
// It lies in the preferences in two halves, for the standard palettes and for the custom ones.

namespace canvora {

void rebuild_layout_menu();             // at the start, and after one was saved or removed
void save_palette_layout();
void remove_palette_layout();

// Restores the arrangement of that menu item. Returns false if the item stands for none.
bool restore_palette_layout(MenuChoice choice);

// `name` is what the field shows first, and then the answer. Returns false on Cancel.
enum class NameOf { custom_palette, arrangement };
bool ask_layout_name(std::string& name, NameOf what);

}  // namespace canvora
