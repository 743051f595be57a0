#pragma once
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"

// How the layers over the canvas are laid, for flattening pictures as well as for the screen.
// Inside compositing and redraw only.

namespace canvora {

struct DrawnShape;

// Pixels of a document that are being composed: those of `area`, or of a reduced view every
// step-th of every step-th row. The area then begins and ends at a multiple of the step.
struct PixelGrid {
    Rect area;
    uint32_t* pixels = nullptr;     // that of the top left corner
    int row_width = 0;
    int step = 1;
};

// The canvas below the grid, of which rows are copied there just before something is laid on them: so the
// processor still has them at hand.
struct CanvasRows {
    const uint32_t* next = nullptr;     // the first row that isn't copied yet, in a tile
    int copied = 0;                     // rows
};
void copy_canvas_rows(CanvasRows& canvas, const PixelGrid& grid, int rows);     // up to that one, if it isn't there yet

struct ObjectRules {
    enum class Shapes {
        all,
        marked_rendered,    // all, but those drawn_as_pixels only from their renders
    };
    Shapes shapes = Shapes::all;
    bool plugin_floaters = true;
    const Cruiser* stop_before = nullptr;
    EditedPixels edited;            // laid out like the grid
    // On the screen covering floaters hide even the selection of the canvas, floaters show their
    // stored masks, and the current object goes through the tables of color_luts.h.
    bool on_screen = false;
    const Cruiser* adjusted = nullptr;
};

// Copies what is missing of `canvas_or_null`, too.
void lay_objects(const Picture& document, const PixelGrid& grid, const ObjectRules& rules, CanvasRows* canvas_or_null = nullptr);

// Prefetches the same run some rows further down the tile: the processor's own prefetching
// stops at the end of a memory page, which holds only about eight rows.
inline void fetch_ahead(const uint32_t* run, int count, int step = 1)
{
    constexpr int line = 64 / sizeof(uint32_t);
    const int rows = (8 + step - 1) / step * step;
    for (int i = 0; i < count; i += line)
        __builtin_prefetch(run + rows * tile_side + i);
}

// Whether there is wet paint in the area.
bool has_wet_paint(const Picture& document, const Rect& area);
// Lays it over the canvas. Here the grid holds all pixels, of which every step-th counts.
void lay_wet_layer(const Picture& document, const PixelGrid& grid);

// The picture whose pixels an object shows; null for shapes and groups.
const Picture* picture_of_object(const Cruiser& object);

// Makes the floaters of a shape that it doesn't have yet. False when it draws nothing, or
// there is no room.
bool render_missing_parts(DrawnShape& shape);

}  // namespace canvora
