#pragma once
#include "platform/base/geometry.h"

// Moving the view of a document over its scroll space.

namespace canvora {

struct Event;
struct Picture;

// By window pixels, at most to the edge of the scroll space: positive moves the view right and
// down over the picture. What is on the screen already is moved, the rest becomes invalid, as
// do the rulers. Callers bring the scroll bars up to date.
void scroll_picture_by(Picture& picture, int dh, int dv);
void center_picture_in_window();            // of the current document

// The grabber hand, from the press to the release. The events have window positions. A quick
// click centers the picture.
void begin_grabber_scroll(const Event& event);
void track_grabber_scroll();                // in idle time
void end_grabber_scroll();
extern bool grabber_tracking;

// One column and one row of tiles more than the rectangle touches, null: the whole picture.
int count_tiles_in_rect(const Picture& picture, const Rect* rect_or_null);

void clip_update_rect_to_picture(Picture& picture);     // where wet paint may be, after a stroke over the edge
void invalidate_wet_paint();                            // of all documents

}  // namespace canvora
