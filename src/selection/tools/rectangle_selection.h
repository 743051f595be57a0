#pragma once
#include "selection/state/frisket_rendering.h"

// The rectangle and oval selection tools, in the current document.

namespace canvora {

// Both are one undo step, and recorded. The rectangle is clipped to the picture; false when
// nothing is left of it, or the user cancelled.
bool finish_rectangle_selection(const Rect& rect, CombineMode mode);
bool finish_oval_selection(const Rect& rect, CombineMode mode);
void select_all();
void start_rectangle_selection_from_view();     // selects what the window shows

// Moves a script's rectangle up and left until it ends inside the picture, then cuts it at the top and left.
Rect slide_rect_into_picture(const Picture& picture, const Rect& rect);

// The band from `anchor` towards `pointer` whose width is `ratio` times its height. `step` is
// the size of a window pixel in picture pixels, at least 1.
Rect constrain_rect_to_aspect(Point anchor, Point pointer, const Rect& bounds, int step, double ratio);
Point clamp_square_to_picture(const Picture& picture, Point point, int size);
// The pixels between the pixel where a drag began and the pointer in the window, with both. `even`: as wide as high.
Rect dragged_rect(const Picture& document, Point anchor, Point pointer, bool even);
// Whether a band of these picture pixels is more than a click.
bool check_marquee_min_size(const Picture& document, const Rect& band);

void register_rectangle_selection();

}  // namespace canvora
