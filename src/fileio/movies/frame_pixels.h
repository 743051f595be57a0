#pragma once
#include <cstdint>

// The pixels of a movie file, converted from and to the program's own, a run at a time.

namespace canvora {

// The numbers are stored in files.
enum class FrameDepth : int16_t { full_color = 1, high_color = 2, color_cube = 3, gray = 4 };

constexpr int bytes_per_pixel(FrameDepth depth)
{
    return depth == FrameDepth::full_color ? 4 : depth == FrameDepth::high_color ? 2 : 1;
}

// Only full color keeps all of the top byte, and high color its highest bit. From the color cube it
// comes back as 255, from grays as 0.
void encode_frame_pixels(FrameDepth depth, bool big_endian, const uint32_t* pixels, int count, uint8_t* stored);
void decode_frame_pixels(FrameDepth depth, bool big_endian, const uint8_t* stored, int count, uint32_t* pixels);

}  // namespace canvora
