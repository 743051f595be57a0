#pragma once

namespace canvora {

struct Picture;

void register_view_tools();             // magnifier, grabber and rotate page
void rotate_view(Picture& document, double angle);      // radians, 0 to a full turn

}  // namespace canvora
