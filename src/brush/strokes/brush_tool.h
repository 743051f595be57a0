#pragma once

namespace canvora {

// The brush tool follows the pen or the mouse in a document's window and hands what it did to
// the stroke.
void register_brush_tool();

}  // namespace canvora
