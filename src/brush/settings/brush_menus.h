#pragma once

// The menus from which the user chooses a brush of the open library, and a variant of it.

namespace canvora {

void rebuild_brush_menus();     // after brush_library or brush_choice has changed

}  // namespace canvora
