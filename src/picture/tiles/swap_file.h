#pragma once
#include <cstdint>
#include <sys/types.h>

// The file to which the tile pool pages: numbered slots for one tile each. Only the tile
// pool and tiled buffers use it.

namespace canvora {

constexpr int64_t swap_slot_size = 57856;       // 57,600 of pixels, then 256 that are never written

bool swap_file_is_open();
// Makes the file if there is none and takes disk space for that many tiles now, so that a
// full disk shows here, where something can be done about it, and not when a tile leaves.
[[nodiscard]] bool grow_swap_file(int64_t tiles);
void delete_swap_file();

// The lowest free slot; the file grows when all are used. 0 = no disk space.
[[nodiscard]] uint32_t take_swap_slot();
void free_swap_slot(uint32_t slot);             // 0 is allowed
// Gives back a part of the disk space that free slots take at the end of the file. True when more can follow.
bool shrink_swap_file();

// One tile's pixels. Failures set disk_error_pending, once for a series of failures.
[[nodiscard]] bool write_tile_to_slot(uint32_t slot, const uint32_t* pixels);
[[nodiscard]] bool read_tile_from_slot(uint32_t slot, uint32_t* pixels);

// The system calls used for the file. Tests replace them to inject failures.
struct SwapFileCalls {
    ssize_t (*write)(int file, const void* bytes, size_t count, off_t offset);
    ssize_t (*read)(int file, void* bytes, size_t count, off_t offset);
    int (*reserve)(int file, off_t offset, off_t count);    // 0 or an error number
};
extern SwapFileCalls swap_file_calls;

}  // namespace canvora
