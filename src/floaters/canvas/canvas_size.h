#pragma once

// Moves the edges of the current document, or of its current floater or all floaters of its current
// group, outwards or inwards. The contents stay where they are on the page. Both are one undo step
// and are recorded; they return false after a cancel or a message.

namespace canvora {

// Pixels that are added on each side; negative ones are cut away.
struct EdgeDeltas {
    int top = 0, left = 0, bottom = 0, right = 0;
};

// A crop of the document that leaves floaters or outlines outside removes them in further steps.
bool change_canvas_size(const EdgeDeltas* deltas_or_null);      // null: asks for them
bool trim_floater();                // cuts away the rows and columns that are clear

void register_canvas_size();

}  // namespace canvora
