#pragma once

namespace canvora {

// Selections, masks, fills and floating: their commands, tools, script commands and hooks.
void register_selection();

}  // namespace canvora
