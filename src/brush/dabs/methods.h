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
extern BrushMethodProcs method_procs;
extern bool wet_brush_active;           // the current method paints on the wet layer

// Sets method_procs for the current method and what it paints on. Call it when either changes and
// before every stroke.
void set_brush_method_procs();

// Returns false for the methods and stroke types of plug-ins, and for unknown ones.
bool brush_can_paint();

}  // namespace canvora
