#pragma once

// Scale: resizes the selected objects by two percentages. Shapes are scaled about their common center,
// image floaters each about its own.

namespace canvora {

bool apply_scale_to_selection(float x_percent, float y_percent);    // one undo step, recorded; false after a message

void register_scale_selection();

}  // namespace canvora
