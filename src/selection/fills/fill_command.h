#pragma once

// "Fill": pours the fill source into what effects work on, or into the current mask.

namespace canvora {

// With `ask` the user first chooses the source and the opacity in a dialog. Recorded. Returns false
// when nothing was filled.
bool run_fill_dialog(bool ask);
extern double fill_opacity;             // 0 to 1

void show_fill_with_in_dialog();        // does nothing unless the dialog is open

void register_fill_command();

}  // namespace canvora
