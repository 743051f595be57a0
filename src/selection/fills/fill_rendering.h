#pragma once
#include "selection/fills/fill_source.h"
#include "selection/fills/fill_target.h"

// The ways in which a source is laid into a target. Each function only describes its change:
// change_target makes it, and a preview calls its rows on a copy. A pixel gets the same dither
// either way.

namespace canvora {

struct Fill {
    FillRows source;
    Rect rect;
    double opacity = 1;                 // 0 to 1
    int undo_name = 0;
};

// These change colors and keep the top bytes.
TargetChange fill_rect_from_source(const Fill& fill);
TargetChange fill_outside_rect(const Fill& fill, const Rect& spared);
// Each pixel by how far it is selected or, with `inverted`, not selected.
TargetChange fill_selected_from_source(const Picture& picture, const Fill& fill, bool inverted);

// Sets the top bytes, or the plane, from the source's gray.
TargetChange fill_rect_mask_from_source(const FillTarget& target, const Fill& fill);

// For the fills of regions: the source's colors under the old top bytes.
void copy_fill_colors(uint32_t* pixels, const uint32_t* source, int count);

}  // namespace canvora
