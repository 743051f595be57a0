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
