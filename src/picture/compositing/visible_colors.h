#pragma once
#include "picture/tiles/tiled_buffer.h"

#include <cstdint>
#include <span>

// Under the clear pixels of a floater lie colors that can be shown again, such as those of a masked photo, or
// black. Nobody sees them now, so nothing that mixes neighbours may bring them into what is seen. Means of a
// few pixels are weighed by opacity. What computes larger means does so twice: of colors that were multiplied by
// their opacity, and of the opacity. Where more than means are needed, clear pixels take the color of the nearest
// visible one. Where all is opaque, nothing of this changes a byte.

namespace canvora {

struct Picture;

// The top byte that hides a pixel of this floater, in its place in a pixel: 0 when its mask is inverted.
uint32_t clear_top_byte(const Picture& floater);

// Top bytes hide nothing in a document, or in a floater whose mask is off.
bool hides_pixels(const Picture& picture);
bool is_hidden(const Picture& picture, uint32_t pixel);

// Whether some of these pixels may be clearer than others.
bool top_bytes_differ(std::span<const uint32_t> pixels);

// The mean color of `pixels`, each with its weight and its opacity, and the top byte of `mixed`. If all are
// clear, `mixed`, which is the mean without opacity.
uint32_t weigh_by_opacity(std::span<const uint32_t> pixels, std::span<const float> weights, uint32_t clear, uint32_t mixed);

// Copies of a picture's image: each color times its opacity, which is the top byte; and the opacity as grays.
// Without a table if all is opaque, or there is no room. May evict.
TiledBuffer multiplied_by_opacity(const Picture& picture);
TiledBuffer opacity_as_grays(const Picture& picture);
// Undoes that for a mean of such colors. `mixed` tells the top byte, and the color if the mean opacity is 0.
inline uint32_t divided_by_opacity(uint32_t color, uint32_t opacity, uint32_t mixed)
{
    const auto level = [&](int shift) {
        const uint32_t whole = ((color >> shift & 255) * 255 + opacity / 2) / opacity;
        return (whole < 255 ? whole : 255) << shift;
    };
    return opacity == 0 ? mixed : (mixed & 0xFF000000) | level(0) | level(8) | level(16);
}

// Gives the clear pixels of some rows the color of the nearest visible one. All top bytes become meaningless.
void spread_visible_colors(std::span<uint32_t> pixels, int width, uint32_t clear);

// The same in a copy of a picture's image. Without a table if none of its pixels is hidden, or all are, or there
// is no room for it. May evict.
TiledBuffer with_visible_colors(const Picture& picture);

}  // namespace canvora
