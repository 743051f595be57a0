#pragma once
#include "picture/document/masks.h"
#include "platform/base/fixed.h"

// The bytes of stored masks: sampled, cleared, and combined with the top bytes of the picture
// that owns them. Nothing here saves for undo or redraws. All may evict.

namespace canvora {

// How a mask meets the one that it is written into. The numbers are those of scripts.
enum class MaskOperation : int16_t { replace = 0, add = 1, subtract = 2, intersect = 3 };
void combine_mask_run(uint8_t* target, const uint8_t* source, int count, MaskOperation operation);

// From the plane into the top bytes, and the other way round.
void copy_mask_plane_tiles(Picture& owner, MaskPlane& plane, MaskOperation operation);
void copy_picture_to_mask_plane_tiles(Picture& owner, MaskPlane& plane, MaskOperation operation);

void clear_mask_plane_rect(MaskPlane& plane, const Rect& rect);     // to 255; `rect` must lie inside
void clear_stored_mask_rect(const Mask& mask, const Rect& rect);    // does nothing unless the mask has a plane

// For what a mask weighs at any point. Centers of pixels lie at one half. Ignores tiling.
uint8_t sample_mask_plane_bilinear(const Picture& owner, const MaskPlane& plane, Fixed x, Fixed y);

}  // namespace canvora
