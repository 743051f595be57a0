#pragma once

// Presses in the rulers of the current document: they pull, move and edit guides, and move the origin.

namespace canvora {

struct Picture;
struct ToolActions;

extern const ToolActions ruler_actions;

void xor_ruler_origin(const Picture& document);         // into the current port, while the origin is dragged

}  // namespace canvora
