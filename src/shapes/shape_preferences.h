#pragma once
#include "platform/base/fixed.h"

#include <cstdint>

// How new shapes look, and how the path tools draw their marks.

namespace canvora {

enum PathToolOption : uint32_t {
    new_path_fill = 1, new_path_stroke = 2,             // open paths take the current color
    closed_path_fill = 4, closed_path_stroke = 8,       // and closed ones
    large_knobs = 16,
};

struct ShapePrefs {
    uint32_t tool_options = new_path_stroke | closed_path_fill;
    uint32_t path_color = 0x6060FF, selected_anchor_color = 0xFF0000, handle_mark_color = 0x6060FF;

    // The attributes of new shapes.
    uint32_t flags = 2;                         // see ShapeFlag
    uint32_t fill_color = 0, stroke_color = 0;
    uint16_t fill_opacity = 0xFFFF, stroke_opacity = 0xFFFF;
    Fixed miter_limit = 7 * fixed_one, stroke_width = 3 * fixed_one;
    int16_t flatness = 1, cap = 0, join = 0;
};
extern ShapePrefs shape_prefs;

bool load_shape_prefs();                        // returns false if none were saved yet; the defaults stay
bool save_shape_prefs();                        // returns false after a message

}  // namespace canvora
