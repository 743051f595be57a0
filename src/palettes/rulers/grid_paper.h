#pragma once

namespace canvora {

struct Effect;
extern const Effect grid_paper_effect;      // paints a grid into the picture or the current floater

}  // namespace canvora
