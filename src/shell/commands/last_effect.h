#pragma once
#include "platform/controls/menus.h"

// The two effects that were run last, to run them again. They are remembered as menu items.

namespace canvora {

// After an effect has run. From a key or a palette the item that carries the command is
// taken; when there is none, nothing changes.
void record_last_effect(int command, MenuChoice choice);
void refresh_last_effect_menus();       // names and enables their items like those of the effects
void register_last_effect_commands();

}  // namespace canvora
