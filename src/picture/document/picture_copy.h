#pragma once
#include "platform/base/geometry.h"

#include <cstdint>

// Copies rectangles of pixels from one picture into another, or inside one.

namespace canvora {

struct Picture;

struct CopyOptions {
    uint32_t mask = 0xFFFFFFFF;     // the bits of a pixel that are copied; the target keeps the others
    bool with_progress = false;     // advances the progress that the caller began, so the user can cancel
};

// Copies `from` so that its top left corner comes to `to`. What lies outside either picture is left
// out. Saves nothing for undo. Returns false on a cancel, or when a tile can't be had. May evict.
bool copy_picture_rect(const Picture& source, Rect from, Picture& target, Point to, const CopyOptions& options = {});

}  // namespace canvora
