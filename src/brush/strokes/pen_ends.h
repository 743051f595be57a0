#pragma once

namespace canvora {

// Some pens have an eraser. Each end keeps the tool and the brush that were used with it last.
void register_pen_ends();

}  // namespace canvora
