#pragma once
#include <cstdint>

// Memory for large blocks. The tile pool holds most of it and gives back what others need.

namespace canvora {

struct Resource;

// The tile pool lies above and fills this in at the start. Until then there is always room.
extern bool (*room_maker)(int64_t bytes);

// True when an allocation of that many bytes can be expected to succeed. May evict tiles.
[[nodiscard]] bool make_room_for(int64_t bytes);

// For large resources: one of the current file with its data, or null when there is none or no room for it.
Resource* get_resource_with_room(uint32_t type, int16_t id);
// Loads the data of a resource that was found without it. Null has none.
bool load_purged_handle(Resource* resource_or_null);

}  // namespace canvora
