#pragma once
#include "brush/dabs/methods.h"
#include "foundation/basics/rects.h"

// Dabs that paint with the pixels of the clone source.

namespace canvora {

struct FinalPixels;

// Reads the source under the whole dab first: it may be the picture that is painted.
DabWriter write_dab_from_source;
RowDriver drive_rows_clone, drive_rows_clone_grain, drive_rows_none;

// Strokes know places in their target, and the clone mapping takes places in the document. A pattern lies nowhere in it.
DabPlace place_for_cloning(DabPlace in_target);

// Hold it while you read the clone source with its floaters. Each is rendered once, and again only when it has changed.
FinalPixels final_clone_source();
void forget_source_renderings();        // when they are no longer needed

// Call where a stroke begins. If a single source point waits for its partner, this becomes it.
void begin_clone_stroke(FixedPoint point);
// Takes back how far the source has strayed during a stroke.
void reset_clone_offset();

}  // namespace canvora
