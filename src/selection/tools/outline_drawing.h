#pragma once
#include "picture/document/frisket.h"

#include <span>

// What the selection tools show in a document's window, through its view.

namespace canvora {

struct Picture;

// These invert pixels inside the picture area: drawing a second time takes the lines away.
void draw_xor_polygon(Picture& document, std::span<const FixedPoint> corners, const uint8_t* pattern);
void draw_frisket_outlines_offset(Picture& document, const FrisketList& friskets, Fixed dx, Fixed dy);  // the active
void draw_offset_rect_outline(Picture& document, const Rect& rect, Fixed dx, Fixed dy);

// The rubber band in the current document; there is one at a time. Each call erases the one before.
// `rect` is in picture pixels. The band survives a redraw of the window.
void draw_rubber_band(const Rect& rect);
void draw_oval_outline(const Rect& rect);
void erase_rubber_band();

// The window rectangle that an outline and its handles cover; empty when it has no points.
Rect frisket_window_bounds(const Picture& document, const Frisket& frisket);
void invalidate_frisket_area(Picture& document, const Frisket& frisket);
// Call before and after selected friskets change, or others are selected: their handles are drawn
// with each update of the window.
void invalidate_selected_friskets();
void invalidate_inactive_friskets();

}  // namespace canvora
