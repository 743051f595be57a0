#pragma once

// The dialogs of the mask commands, for the current document.

namespace canvora {

// These ask, and then run their command.
void run_load_selection_dialog();
void run_save_selection_dialog();
void run_duplicate_mask_dialog();

void run_calculate_mask_dialog();       // only shows the choices; no mask is changed

// These change mask_settings. `selection` chooses the title. False on Cancel.
bool ask_for_mask_source(bool selection);
bool ask_for_feather(bool selection);

}  // namespace canvora
