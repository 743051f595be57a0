#pragma once

namespace canvora {

constexpr int no_room_for_undo = 249;       // the message of commands that refuse to work without an undo step

}  // namespace canvora
