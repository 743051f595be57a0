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
        return {{{0, 0}, {0, h}, {w, h + shift}, {w, shift}, {w, shift - h}, {0, -h}, {-w, -h - shift}, {-w, -shift},
                 {-w, h - shift}}};
    }
    return {{{0, 0}, {w, 0}, {w + shift, h}, {shift, h}, {shift - w, h}, {-w, 0}, {-w - shift, -h}, {-shift, -h},
             {w - shift, -h}}};
}

// Brings `along` into the picture. Each repeat that it passes shifts the other coordinate.
static void undo_brick_shift(int& along, int size, int& other, int shift)
{
    const int repeats = along / size - (along % size < 0);
    along -= repeats * size;
    other -= repeats * shift;
}

uint32_t pixel_beyond_edges(const Picture& picture, int x, int y)
{
    const PictureTiling& tiling = picture.tiling;
    if (tiling.on && tiling.mode == TilingMode::shifted_rows)
        undo_brick_shift(y, picture.height, x, tiling.offset);
    else if (tiling.on && tiling.mode == TilingMode::shifted_columns)
        undo_brick_shift(x, picture.width, y, tiling.offset);
    return get_picture_pixel(picture, x, y);
}

}  // namespace canvora
