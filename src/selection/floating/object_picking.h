#pragma once
#include "foundation/basics/rects.h"
#include "picture/document/cruiser.h"

// Selects objects of the current document for the user, and records what is selected then.

namespace canvora {

struct Picture;

// The front-most object that shows at this pixel and takes clicks; for a member of a closed group,
// the outermost closed group. Null if there is none.
Cruiser* hit_test_floaters(Picture& document, Point point);

// For a point inside the floater's bounds: whether opacity and masks let it show there.
bool image_shows_at(const Picture& document, const Picture& floater, Point point);

// Like select_floater, but also redraws and records. With `show_page` the Controls palette shows the page for
// the object's kind.
void pick_floater(Picture& document, Cruiser& object, bool show_page, bool extend);
void show_page_of_current_object(const Picture& document);      // in the Controls palette: that of shapes or of floaters

// Selects the objects that touch the rectangle, or with `toggle` reverses whether they are selected.
void select_objects_in_rect(Picture& document, const Rect& rect, bool toggle);

void select_all_floaters();                         // or all points of shapes, while a tool works on those

// The part of the window that the object and its handles cover.
Rect get_floater_redraw_rect(const Picture& document, const Cruiser& object);

}  // namespace canvora
