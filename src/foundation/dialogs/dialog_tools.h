#pragma once
#include "platform/dialogs/dialogs.h"

// Dialogs at their place on the screen, and dialogs that stay open beside the program.

namespace canvora {

// Centered across the screen, with `percent` of the free height above it. Hidden until shown.
// Null when the resource is missing.
Dialog* open_dialog_at(int16_t id, Window* behind, int percent);
Dialog* open_dialog(int16_t id, Window* behind = nullptr);      // in the middle
Dialog* show_dialog(int16_t id, Window* behind = nullptr);      // the same, visible and with the arrow cursor

// The standard keys; every other event is left to the dialog.
bool dialog_key_filter(Dialog* dialog, Event& event, int& item);

// Waits until an item of the dialog in front is hit. 0: the program is to quit.
int next_dialog_hit();

void toggle_dialog_item(Dialog* dialog, int item);      // a check box
void choose_dialog_radio(Dialog* dialog, int first, int last, int chosen);

// Handles an event of a dialog without a loop of its own. True when an item was hit.
bool modeless_dialog_select(Event& event, Dialog* dialog, int& item);

// For a dialog that draws a group itself: the frame, with the text of the item after it as its title.
void draw_etched_frame(Dialog* dialog, const Rect& rect, int item);

}  // namespace canvora
