#pragma once

namespace canvora {

void register_picture_commands();       // undo, and what is simply done to objects

}  // namespace canvora
