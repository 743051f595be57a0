#pragma once
#include "platform/base/fixed.h"
#include "platform/base/geometry.h"

#include <string>

// The size at which the current document is seen, and the title that tells it.

namespace canvora {

struct Picture;

// The picture point at `center` comes to the middle of the window; null: the one in the middle stays.
void set_document_zoom(int zoom_index, const Point* center_or_null = nullptr);
void zoom_about_point(int zoom_index, Point fixed);     // the picture point there stays under it
void run_zoom_to_fit_screen();
void reset_rotation(Picture& document);
void announce_view_angle(Fixed dragged_by, bool live);  // both for an unfinished drag; radians
inline void announce_view_angle() { announce_view_angle(0, false); }

std::string zoom_text(int zoom_index);                  // "100%"
void update_document_title(Picture& document);          // also in the menus that list the documents

}  // namespace canvora
