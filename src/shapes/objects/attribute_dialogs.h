#pragma once

// The dialogs of shape attributes and of the preferences of shapes. Both return true for OK.

namespace canvora {

bool run_shape_attributes_dialog(bool defaults);    // else those of the selected shapes, which change at once
bool run_shapes_prefs_dialog();

void register_attribute_dialogs();

}  // namespace canvora
