#pragma once
#include "platform/base/fixed.h"
#include "platform/base/geometry.h"

// Softens selections and masks with one or two box blurs.

namespace canvora {

struct TiledBuffer;

// One byte for each pixel: an 8-bit plane, or the top bytes of an image.
struct BytePlane {
    TiledBuffer& tiles;
    bool top_bytes = false;
    int height = 0, width = 0;          // beyond them the edge repeats
};

// `rect` grown by all that a feather of `amount` pixels can change. Not clipped.
Rect feathered_rect(const Rect& rect, Fixed amount);

// Blurs in and around `rect`, and returns feathered_rect clipped to the plane. `amount` is limited
// to 0..127 pixels. Only with `show_progress` can the user stop it; user_abort is set then. May evict.
Rect feather_selection_rect(const BytePlane& plane, const Rect& rect, Fixed amount, bool show_progress);

}  // namespace canvora
