#pragma once
#include "brush/spans/spans.h"

// A brush method decides how a dab changes pixels. Each is a chain: the dab writer finds the
// tiles under a dab, the row driver cuts the dab into runs inside each tile, and the span
// function blends one run.

namespace canvora {

struct DabMask;
struct DabTile;
struct Picture;

// Where a dab lies. Dabs may lie far outside a picture.
struct DabPlace {
    int row = 0, column = 0;
};

using DabWriter = void(const DabMask& mask, DabPlace place, Picture& target, const DabPaintParams& params);
using RowDriver = void(const DabMask& mask, const DabTile& tile, const DabPaintParams& params);

struct BrushMethodProcs {
    DabWriter* write_dab = nullptr;     // null: the method can't paint
    RowDriver* drive_rows = nullptr;    // null: the writer does it all
    SpanFunction* paint_span = nullptr;
    bool has_ramp = false;              // paints with build_color_ramp
};

// Tells the stroke that has begun how the current method paints into its target, and where the selection lets it.
void set_brush_method_procs();

// These tell of the current brush, whether a stroke has begun or not.
bool brush_can_paint();                 // false for the methods and stroke types of plug-ins, and for unknown ones
bool brush_paints_wet();                // on the wet layer. Nozzles paint on the image, whatever their method

}  // namespace canvora
