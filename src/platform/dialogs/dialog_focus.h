#pragma once
#include "platform/dialogs/dialogs.h"

// Which item of a dialog has the keyboard, and how items are drawn. Only the dialog files use this.

namespace canvora {

void focus_first_item(Dialog* dialog);                  // the first field, else the first list
bool has_focus(const Dialog* dialog, int item);
void set_dialog_focus(Dialog* dialog, int item);        // 0 = none
void move_dialog_focus(Dialog* dialog, int step);       // 1 next, -1 the one before; wraps round

// The radio buttons that stand beside each other in the item list.
struct ItemRun {
    int first = 0, last = 0;
};
ItemRun radio_run(const Dialog* dialog, int item);

void place_field_text(const DialogItem& field, TextEdit& edit);
void draw_dialog_item(Dialog* dialog, int item);

}  // namespace canvora
