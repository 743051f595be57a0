#pragma once
#include <cstdint>

// What the program asks about a file system before and after it writes there.

namespace canvora {

int64_t volume_free_bytes(int16_t volume);      // 0 when it is unknown
bool volume_is_locked(int16_t volume);          // or unknown: nothing can be saved there
void flush_volume(int16_t volume);              // all that was written there reaches the disk

}  // namespace canvora
