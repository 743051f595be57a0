#pragma once
#include "platform/base/geometry.h"
#include "platform/drawing/region.h"

// Draws documents into their windows.

namespace canvora {

struct Picture;

// Draws a rectangle of the document, null: all of it, into its window at once; in an update
// of the window, only what is invalid. Then draws the overlays of features,
// except those of draw_update_overlays.
//
// With `undrawn`, drawing ends as soon as the user presses a key or the button. It then adds
// the part of the window that is still to be drawn to the region and returns true. May evict.
bool draw_picture_rect(Picture& picture, const Rect* rect_or_null, Region* undrawn = nullptr);

// For a part that changed between two updates of the window: draws it at once, and again what lies over it. Only the
// marquee comes back when it moves on.
void draw_changed_rect(Picture& document, const Rect& rect);

// The part of the window that shows the document: without scroll bars, and without rulers if
// it has them.
Rect picture_area(const Picture& picture);

// The part of the document that its window shows, so that nothing else need be rendered.
Rect visible_picture_rect(const Picture& picture);

// Whether a press or a key waits. The space bar, which turns any tool into a hand, doesn't
// count unless it types text.
bool user_event_pending();
extern bool typing_text;                // set by the text tool

// Reduced views show the average of each block, not the pixel at its corner: fine lines stay,
// for more work. Rotated views don't. Set from the general preferences.
extern bool full_tiles_in_reduced_views;

}  // namespace canvora
