#pragma once
#include "picture/document/cruiser.h"
#include "platform/base/geometry.h"

#include <cstdint>

// What features show on the canvas of document windows. Each fills in its own functions and
// switches; a function that is null is skipped.

namespace canvora {

struct Picture;

// Drawn over the canvas, into the current port, whose clip is the whole window. The rows are
// called in this order.
struct CanvasOverlays {
    using Draw = void (*)(Picture& document);

    // Around every redraw of the clone source: the mark inverts the pixels beneath it, so the
    // first call takes it away and the second one brings it back.
    Draw clone_source_mark = nullptr;

    // After every redraw.
    void (*clone_points)(Picture& document, const Rect& rect) = nullptr;
    void (*guides)(Picture& document, const Rect& window_rect) = nullptr;      // only while the document shows them

    // After an update of the window, see draw_update_overlays.
    Draw selection = nullptr;           // handles of objects, or the marquee; of the current document
    Draw mosaic_tiles = nullptr, tesselation = nullptr, annotations = nullptr;
    Draw shape_outlines = nullptr, frisket_outlines = nullptr;     // of the current document, for their tools
    Draw rulers = nullptr;              // only while the document shows them
};
extern CanvasOverlays canvas_overlays;

void draw_update_overlays(Picture& document);

// The layout grid, a part of the composed canvas. Drawn over the pixels of `rect`, a rectangle
// of the document of which every step-th pixel of every step-th row is there.
struct CanvasGrid {
    bool shown = false;                 // in all documents
    void (*draw)(const Rect& rect, int step, uint32_t* pixels, int row_width) = nullptr;
};
extern CanvasGrid canvas_grid;

// Tracing Paper: another picture shines through the canvas. That is the clone source, if it is
// as large and not moved, or else the neighbors of a frame in its frame stack.
struct TracingPaper {
    bool on = false;
    bool source_in_place = true;        // brushes clone it point for point; else it doesn't shine through
    // Fills in up to four frames, scaled so that their sum with half the canvas can't overflow,
    // and returns how many.
    int (*frames)(const Picture& document, const Picture* frames[4]) = nullptr;
};
extern TracingPaper tracing_paper;

// A plug-in that shows the canvas as it would look elsewhere: it changes the composed pixels.
struct OutputPreview {
    bool chosen = false;
    void (*apply)(uint32_t* pixels, int width, int height, int row_width) = nullptr;
};
extern OutputPreview output_preview;

// The picture on which the brush look designer paints: shown without grid, guides and the
// tables of a color adjustment.
extern const Picture* brush_look_preview;

}  // namespace canvora
