#pragma once
#include "platform/drawing/drawing.h"

#include <memory>

// Maps of 32-bit or 8-bit gray pixels to draw into, or to draw from, beside the screen.

namespace canvora {

std::unique_ptr<PixMap> new_offscreen_pixmap(int height, int width);    // owns cleared pixels; null without room
std::unique_ptr<PixMap> new_pixmap_header();                            // empty, no pixels
void set_pixmap_size(PixMap& map, int height, int width);
// The pixels stay the caller's.
void set_pixmap_pixels(PixMap& map, int height, int width, void* pixels);

std::unique_ptr<PixMap> new_gray_pixmap();
void set_gray_pixmap_pixels(PixMap& map, int height, int width, uint8_t* pixels);

}  // namespace canvora
