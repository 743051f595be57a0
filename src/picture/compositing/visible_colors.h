#pragma once
#include "picture/tiles/tiled_buffer.h"

#include <cstdint>
#include <span>

// Under the clear pixels of a floater lie colors that can be shown again, such as those of a masked photo, or
// black. Nobody sees them now, so nothing that mixes neighbours may bring them into what is seen. Means of a
// few pixels are weighed by opacity. What reads further gets a copy in which the clear pixels have the color
// of the nearest visible one. Where all is opaque, neither changes a byte.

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

// Gives the clear pixels of some rows the color of the nearest visible one. All top bytes become meaningless.
void spread_visible_colors(std::span<uint32_t> pixels, int width, uint32_t clear);

// The same in a copy of a picture's image. Without a table if none of its pixels is hidden, or all are, or there
// is no room for it. May evict.
TiledBuffer with_visible_colors(const Picture& picture);

}  // namespace canvora
