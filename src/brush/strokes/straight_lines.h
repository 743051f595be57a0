#pragma once
#include "platform/base/geometry.h"

#include <cstdint>

// The straight-line draw style: the first press sets a mark, and each further one paints a
// line from there, which becomes the start of the next. Points are those of the window.

namespace canvora {

bool press_line(Point point);           // returns true if a line is stretched until the release
void stretch_line(Point point, uint16_t modifiers);
void paint_line();

void erase_brush_cursor_mark();                 // the next press sets a new mark
bool end_brush_polyline();              // returns false if no lines were being drawn

}  // namespace canvora
