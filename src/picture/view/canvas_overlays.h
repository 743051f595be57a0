#pragma once

// What shows on the canvas of document windows besides the picture, and whether it does.

namespace canvora {

struct Picture;
struct Rect;

// Draws what the features lay over the canvas, after an update of the window, into the current port, whose
// clip is the whole window.
void draw_update_overlays(Picture& document);

extern bool canvas_grid_shown;          // the layout grid, a part of the composed canvas; in all documents

// Tracing Paper: another picture shines through the canvas. That is the clone source, if it is
// as large and not moved, or else the neighbors of a movie's frame.
extern bool tracing_paper_on;
extern bool clone_source_in_place;      // brushes clone it point for point; else it doesn't shine through
bool fits_clone_source(const Picture& document);            // so that the source would shine through it
void invalidate_tracing_windows(const Picture& source, const Rect& rect);       // through whose documents it shines

// The picture on which the brush look designer paints: shown without grid, guides and the
// tables of a color adjustment.
extern const Picture* brush_look_preview;

}  // namespace canvora
