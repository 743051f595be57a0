#pragma once
#include <cstdint>

// The cursors from which the user chooses one for the brush: four shapes, each pointing in
// eight directions, and a plain one without a direction. They are numbered from 1 to 33, as
// the preferences keep them.

namespace canvora {

constexpr int plain_brush_cursor = 5;

struct BrushCursorLook {
    int shape = 0;              // 0 to 3
    int direction = 0;          // 0 to the bottom left, then clockwise by an eighth of a turn
    bool operator==(const BrushCursorLook&) const = default;
};
int brush_cursor_number(BrushCursorLook look);
BrushCursorLook brush_cursor_look(int number);  // the plain cursor gives shape 0, direction 0

int16_t brush_cursor_id(int number);            // its 'CURS'

}  // namespace canvora
