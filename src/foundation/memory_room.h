#pragma once
#include <cstdint>

// Memory for large blocks. The tile pool holds most of it and gives back what others need.

namespace canvora {

// Set by the tile pool; until then there is room.
extern bool (*room_maker)(int64_t bytes);

// True when an allocation of that many bytes can be expected to succeed. May evict tiles.
[[nodiscard]] bool make_room_for(int64_t bytes);

}  // namespace canvora
