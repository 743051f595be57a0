/*
 * Builds two gray tiles from a repeatable number sequence, each on its first request and then
 * kept, so the returned spans stay valid.
 */
#include "platform/controls/look.h"

#include <array>

namespace canvora::look {

using Texture = std::array<uint32_t, texture_side * texture_side>;

static Texture make_texture(uint32_t color, uint32_t seed)
{
    static constexpr int steps[8] = {-2, -1, -1, 0, 0, 1, 1, 2};
    Texture texture;
    for (uint32_t& pixel : texture) {
        seed = seed * 1664525 + 1013904223;
        // The steps sum to zero and shift all channels alike, so the tile stays gray around
        // `color`.
        pixel = color + uint32_t(steps[seed >> 29]) * 0x010101;
    }
    return texture;
}

std::span<const uint32_t> palette_texture()
{
    static const Texture texture = make_texture(palette, 1);
    return texture;
}

std::span<const uint32_t> drawer_texture()
{
    static const Texture texture = make_texture(drawer, 5);
    return texture;
}

}  // namespace canvora::look
