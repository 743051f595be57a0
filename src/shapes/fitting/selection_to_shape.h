#pragma once
#include "picture/document/frisket.h"

// Makes shapes of outlines. The holes of an outline become the sub-paths of its shape.

namespace canvora {

struct Picture;

// The selected outlines of the current document. Without any, or if one cuts into the others, its traced
// pixel selection. One undo step, recorded.
void convert_selection_to_shape();
// For a document that is being read: appends shapes without fill and stroke, which are not selected.
void convert_friskets_to_shapes(const FrisketList& friskets, Picture& document);

void register_selection_to_shape();

}  // namespace canvora
