#pragma once
#include <array>
#include <cstdint>
#include <utility>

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
// The way from any pixel to the one of the picture that it repeats.
CopyOffset way_into_picture(const Picture& picture, int column, int row);

// `visit(offset, first)` for all places of what is painted at this pixel, however far outside it lies.
template <typename Visit> void for_each_wrapped_copy(const Picture& picture, int column, int row, Visit&& visit)
{
    if (!picture_wraps(picture)) {
        visit(CopyOffset{}, true);
        return;
    }
    const CopyOffset inside = way_into_picture(picture, column, row);
    bool first = true;
    for (const CopyOffset& offset : wrapped_copy_offsets(picture))
        visit(CopyOffset{inside.columns + offset.columns, inside.rows + offset.rows}, std::exchange(first, false));
}

}  // namespace canvora
