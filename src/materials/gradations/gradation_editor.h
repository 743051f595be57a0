#pragma once

// The dialog in which the user edits the points of the current gradation. It works on that
// gradation itself, so the palettes show every step, and they stay usable meanwhile.

namespace canvora {

void edit_gradation_dialog();

// These do nothing while the editor is closed.
void store_color_in_ramp_point();       // the selected point takes the active color
void restart_gradation_editor();        // another gradation has become the current one

}  // namespace canvora
