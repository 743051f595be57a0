#pragma once

// Blend: puts a group of steps between each two selected shapes, or groups of shapes, that follow each other.

namespace canvora {

void register_blend();

}  // namespace canvora
