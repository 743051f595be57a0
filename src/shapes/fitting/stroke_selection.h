#pragma once

namespace canvora {

// Paints with the brush along the edge of the current document's selection, as one undo step.
// Each contour is recorded as an ordinary stroke.
void stroke_selection();

void register_stroke_selection();

}  // namespace canvora
