#pragma once

// The tools that select points and whole paths and move them, with their keys.

namespace canvora {

void register_point_selection();        // also fills shape_hooks

}  // namespace canvora
