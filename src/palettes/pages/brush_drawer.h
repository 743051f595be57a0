#pragma once

// The brushes of the open library in the drawer of the Brushes palette.

namespace canvora {

void register_brush_drawer();
void refresh_brush_drawer();            // after another library was opened, or a brush added or changed
void show_brush_in_title();             // of the palette

}  // namespace canvora
