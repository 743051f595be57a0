#pragma once
#include "palettes/kit/palette.h"

// What a press does to each kind of control. Most follow the mouse until it is released and then
// run the control's command, which may free the control. Points of events are local.

namespace canvora {

// Returns true if a control took the click. The palette's window must be the current port.
bool click_palette_controls(PaletteRecord& palette, Event& event);

PaletteObject* clickable_control_at(const PaletteRecord& palette, Point local);     // the topmost, or null
bool icon_button_click(PaletteObject& button, Event& event);
void run_control_command(PaletteObject& control, uint16_t modifiers);
void set_pressed_look(PaletteObject& control, bool pressed);    // and draws it now

// While a dialog is modal, tools and objects can't be chosen, also not by their copies on custom palettes.
bool is_refused_in_dialog(const PaletteObject& control);

}  // namespace canvora
