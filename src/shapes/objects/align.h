#pragma once
#include "picture/document/picture.h"

// Align: lines up the selected objects of the current document within the rectangle around them all.

namespace canvora {

// Numbers of scripts.
enum class Alignment : int16_t { left_or_top, centers, right_or_bottom, none };
void align_selected_objects(Alignment horizontal, Alignment vertical);      // one undo step, recorded

void register_align();

}  // namespace canvora
