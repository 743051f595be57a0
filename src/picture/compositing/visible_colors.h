#pragma once
#include "picture/tiles/tiled_buffer.h"

#include <cstdint>
#include <span>

// Under the clear pixels of a floater lie colors that can be shown again, such as those of a masked photo, or
// black. Nobody sees them now, so whatever mixes neighbors counts each as far as it is seen: their colors are
// summed up times their opacity, and the sum is divided by that of the opacity. What only looks for a color to take
// gives clear pixels that of the nearest visible one. Where all is opaque, nothing of this changes a byte.

namespace canvora {

struct Picture;

// The top byte that hides a pixel of this floater, in its place in a pixel: 0 when its mask is inverted.
uint32_t clear_top_byte(const Picture& floater);

// Top bytes hide nothing in a document, or in a floater whose mask is off.
bool hides_pixels(const Picture& picture);
bool is_hidden(const Picture& picture, uint32_t pixel);
Rect rect_of_visible_pixels(const Picture& picture);        // in its own pixels; empty if there are none. May evict

// Whether some of these pixels may be clearer than others.
bool top_bytes_differ(std::span<const uint32_t> pixels);

// The mean color of `pixels`, each with its weight and its opacity, and the top byte of `mixed`. If all are
// clear, `mixed`, which is the mean without opacity.
uint32_t weigh_by_opacity(std::span<const uint32_t> pixels, std::span<const float> weights, uint32_t clear, uint32_t mixed);

// Sums of colors that are weighed by `total`, or else `mixed`, which also gives the top byte.
inline uint32_t color_of_sums(float red, float green, float blue, float total, uint32_t mixed)
{
    const auto level = [&](float sum) {
        const uint32_t mean = uint32_t(sum / total + 0.5f);
        return mean < 255 ? mean : 255;
    };
    return total > 0 ? (mixed & 0xFF000000) | level(red) << 16 | level(green) << 8 | level(blue) : mixed;
}

bool is_opaque(const Picture& picture);         // whether all of it is seen in full. May evict

// These copy a picture's image, with the opacity as top bytes and its colors as they are or multiplied by it. If all is
// opaque `copy` stays without a table. False when there is no room. May evict.
[[nodiscard]] bool copy_with_opacity(const Picture& picture, TiledBuffer& copy);
[[nodiscard]] bool copy_multiplied_by_opacity(const Picture& picture, TiledBuffer& copy);

// Gives the clear pixels of some rows the color of the nearest visible one. All top bytes become meaningless.
void spread_visible_colors(std::span<uint32_t> pixels, int width, uint32_t clear);

}  // namespace canvora
