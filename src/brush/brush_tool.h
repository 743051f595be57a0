#pragma once
#include <cstdint>

// The brush tool: follows the pen or the mouse in a document's window and hands what it did
// to the stroke.

namespace canvora {

enum class DrawStyle : uint8_t {
    freehand,
    straight_lines,                     // from click to click
};
extern DrawStyle draw_style;            // changed by set_draw_style only
void set_draw_style(DrawStyle style);

void erase_line_mark();                 // where the next straight line begins: it begins nowhere now
bool end_straight_lines();              // false: none are being drawn

void register_brush_tool();

}  // namespace canvora
