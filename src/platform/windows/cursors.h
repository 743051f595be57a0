#pragma once
#include "platform/base/geometry.h"

#include <cstdint>

// Cursors of 16 x 16 pixels: black shapes with one pixel of white round them.

namespace canvora {

struct Cursor {
    uint16_t data[16] = {};         // 1 = black, leftmost pixel in the top bit
    uint16_t mask[16] = {};         // 1 = not transparent
    Point hot_spot;
};

constexpr int16_t busy_cursor = 4;          // shown during long work

const Cursor* get_cursor(int16_t id);       // 'CURS'; the same pointer for the whole run, null when missing
void mtb_init_cursor();                     // the arrow
void mtb_set_cursor(const Cursor* cursor);

struct ColorCursor {
    uint32_t pixels[16 * 16] = {};          // top byte: opacity
    Point hot_spot;
};
ColorCursor* mtb_get_color_cursor(int16_t id);  // 'crsr'; callers may repaint its pixels
void mtb_set_color_cursor(const ColorCursor* cursor);

}  // namespace canvora
