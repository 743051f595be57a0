#pragma once

namespace canvora {

void register_materials();
// At the start, before the palettes are built. What can't be opened is reported, and the program runs on.
void open_default_materials();

}  // namespace canvora
