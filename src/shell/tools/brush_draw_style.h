#pragma once
#include <cstdint>

namespace canvora {

// What the brush tool makes of presses: a stroke that follows the pen, or straight lines from
// each press to the next.
enum class BrushDrawStyle : uint8_t { freehand, straight_lines };
extern BrushDrawStyle brush_draw_style;

void set_brush_draw_style(BrushDrawStyle style);
void register_brush_draw_style();

}  // namespace canvora
