#pragma once

// With Command and Option, the brush drags out a circle on the picture and takes its size.

namespace canvora {

void register_size_drag();

}  // namespace canvora
