#pragma once
#include "brush/settings/brush_settings.h"

#include <cstdint>

// Users choose a brush method in two steps: what kind of paint it is, then how it covers. See
// menus 191 and 150 to 157.

namespace canvora {

enum MethodCategory : int16_t {
    buildup_methods, cover_methods, eraser_methods, smear_methods, mask_methods, cloning_methods, wet_methods, plugin_methods,
    unknown_methods,                    // shown by no item of the menu
};

struct MethodChoice {
    int16_t category = cover_methods, item = 1;     // item: from 0
    bool operator==(const MethodChoice&) const = default;
};
extern MethodChoice method_choice;      // of the current brush, as palettes show it

MethodChoice choice_of_method(int method);
int method_of_choice(MethodChoice choice);          // 0 if there is no such item

// The soft cover stands in for methods of plug-ins that aren't here.
constexpr int16_t method_without_plugin = cover_soft_method;
int method_for_scripts(int method);

void use_brush_method(int method);      // sets and records the method of the current brush
// Shows the method of the current brush in the popups. An old mask method becomes what they show.
void sync_method_popups();

// Wet brushes paint on a layer of their own: turns wet paint on in the current document if the
// brush needs it. This is no step of the user's: it is neither undone nor recorded.
void ensure_wet_layer();

void register_method_choice();

}  // namespace canvora
