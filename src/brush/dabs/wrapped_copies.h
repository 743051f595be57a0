#pragma once
#include <array>
#include <cstdint>

// A picture that tiles goes on beyond its edges with itself. What is painted near one edge
// has to appear at the others too: everything is painted at nine places, of which most lie
// outside the picture.

namespace canvora {

struct Picture;

struct CopyOffset {
    int columns = 0, rows = 0;
    bool operator==(const CopyOffset&) const = default;
};

bool picture_wraps(const Picture& picture);
std::array<CopyOffset, 9> wrapped_copy_offsets(const Picture& picture);     // the first one is (0, 0)

// Returns the pixel that paint at (x, y) lands on if the picture tiles, else the nearest pixel.
// get_picture_pixel shifts bricks the other way. May evict.
uint32_t pixel_beyond_edges(const Picture& picture, int x, int y);

template <typename Visit> void for_each_wrapped_copy(const Picture& picture, Visit&& visit)
{
    if (!picture_wraps(picture)) {
        visit(CopyOffset{});
        return;
    }
    for (const CopyOffset& offset : wrapped_copy_offsets(picture))
        visit(offset);
}

}  // namespace canvora
