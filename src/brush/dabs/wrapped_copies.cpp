/*
 * Finds the offsets at which paint repeats on a tiling picture; for_each_wrapped_copy adds the way
 * into the picture to each of the nine.
 */
#include "brush/dabs/wrapped_copies.h"

#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"

namespace canvora {

bool picture_wraps(const Picture& picture)
{
    return picture.tiling.on;
}

std::array<CopyOffset, 9> wrapped_copy_offsets(const Picture& picture)
{
    const int w = picture.width, h = picture.height;
    const int shift = picture.tiling.mode == TilingMode::plain ? 0 : picture.tiling.offset;
    if (picture.tiling.mode == TilingMode::shifted_columns) {
        // Whole columns slide: at height 80 and shift 30, the right neighbor lies 30 lower, the
        // left one 30 higher.
        return {{{0, 0}, {0, h}, {w, h + shift}, {w, shift}, {w, shift - h}, {0, -h}, {-w, -h - shift}, {-w, -shift},
                 {-w, h - shift}}};
    }
    // Rows slide instead; plain tiling comes here too, with shift 0.
    return {{{0, 0}, {w, 0}, {w + shift, h}, {shift, h}, {shift - w, h}, {-w, 0}, {-w - shift, -h}, {-shift, -h},
             {w - shift, -h}}};
}

CopyOffset way_into_picture(const Picture& picture, int column, int row)
{
    const PixelPlace place = tiled_place(picture, column, row);
    return {place.x - column, place.y - row};
}

}  // namespace canvora
