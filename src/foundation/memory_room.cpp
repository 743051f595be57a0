/*
 * Passes requests for room to the installed function, if there is one.
 */
#include "foundation/memory_room.h"

namespace canvora {

bool (*room_maker)(int64_t bytes) = nullptr;

bool make_room_for(int64_t bytes) { return !room_maker || room_maker(bytes); }

}  // namespace canvora
