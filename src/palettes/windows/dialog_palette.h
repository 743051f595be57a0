#pragma once
#include "shell/events/window_object.h"

#include <cstdint>

namespace canvora {

struct Dialog;

// Gives a palette a window whose contents are a dialog of the resources, not yet shown. No field of it has
// the keyboard. Null when the dialog is missing. The class must be registered.
Dialog* make_dialog_palette(WindowObject& palette, WindowClass own_class, int16_t dialog);

}  // namespace canvora
