#pragma once
#include "foundation/sliders/slider.h"

// Sliders in dialogs. One stands in a user item, written `0 label "Radius" | 4 user 240 18`.
// The dialog owns it, draws it, tracks it and gives it the arrow keys. Its item is returned as
// hit at the end of a drag and after each key. enable_dialog_item and hide_dialog_item work.

namespace canvora {

struct Dialog;

struct SliderOptions {
    Fixed* value = nullptr;                     // must outlive the dialog
    Fixed minimum = 0, maximum = fixed_one;
    Fixed step = fixed_one / 100;
    ReadoutProc readout = fixed2_readout;       // null: none, and no room is left for one
    std::function<void()> changed = {};         // at each step of a drag
    // Drawn inside the item, for a dialog without a label item of its own. Sliders below each
    // other begin after the widest of their labels.
    std::string label = {};
};

// The slider lives as long as the dialog. Show another value with set_slider_value.
Slider& new_dialog_slider(Dialog* dialog, int item, SliderOptions options);
Slider* dialog_slider(Dialog* dialog, int item);        // null: the item holds none

}  // namespace canvora
