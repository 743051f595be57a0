#pragma once
#include "palettes/rulers/ruler_scale.h"
#include "picture/document/guides.h"

#include <optional>

// The guides of a document: their lists, and their lines and markers in its window.

namespace canvora {

std::vector<Guide>& guides_of(Picture& document, Ruler ruler);
const std::vector<Guide>& guides_of(const Picture& document, Ruler ruler);
int guide_limit(const Picture& document, Ruler ruler);      // the picture's width or height

// Both keep the list in order and return the guide's index in it.
size_t add_guide(Picture& document, Ruler ruler, const Guide& guide);
size_t resort_guide(Picture& document, Ruler ruler, size_t index);

// Where the guide's line, however far it is drawn on, meets its ruler. None if it runs along it.
std::optional<int> guide_marker_position(const Picture& document, Ruler ruler, const Guide& guide);

// These draw into the current port.
void draw_guides(Picture& document, const Rect& window_rect);       // only what crosses the rectangle
void draw_guide_marker(const Picture& document, Ruler ruler, const Guide& guide);

void invalidate_guide(const Picture& document, Ruler ruler, const Guide& guide);        // line and marker

}  // namespace canvora
