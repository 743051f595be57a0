#pragma once

namespace canvora {

// What the palettes' controls for selections need: the feather of outlines and the mask color.
void register_selection_pages();

}  // namespace canvora
