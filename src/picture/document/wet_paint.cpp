/*
 * Copies what is seen in a rectangle into a new picture, and clears wet paint from a document.
 * Both work row by row: read_tiled_row fills a buffer from one plane, then change_row hands out
 * pieces of the row to alter, with `index` counted from the row's start. Unless the whole
 * rectangle is meant, removal reads the selection from the image, so it must run while those bytes
 * still mark what was taken.
 */
#include "picture/document/wet_paint.h"

#include "picture/compositing/object_layers.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"
#include "picture/document/picture_copy.h"

#include <vector>

namespace canvora {

Owned<Picture> copy_with_wet_paint(const Picture& document, const Rect& rect)
{
    Owned<Picture> copy = new_picture(rect_height(rect), rect_width(rect));
    if (!copy || !copy_picture_rect(document, rect, *copy, {}))
        return nullptr;
    copy->bounds = rect;
    if (!has_wet_paint(document, rect))
        return copy;
    std::vector<uint32_t> wet(size_t(rect_width(rect)));
    for (int y = 0; y < rect_height(rect); ++y) {
        read_tiled_row(document.wet.plane, rect.top + y, rect.left, wet);
        change_row(copy->image, y, 0, int(wet.size()), [&](uint32_t* pixels, int index, int count) {
            composite_wet_layer_row(pixels, &wet[size_t(index)], count, 1);
        });
    }
    return copy;
}

void remove_wet_paint(Picture& document, const Rect& rect, bool whole_rectangle)
{
    if (!has_wet_paint(document, rect))
        return;
    std::vector<uint32_t> image(size_t(rect_width(rect)));
    for (int y = rect.top; y < rect.bottom; ++y) {
        if (!whole_rectangle)
            read_tiled_row(document.image, y, rect.left, image);
        change_row(document.wet.plane, y, rect.left, int(image.size()), [&](uint32_t* pixels, int index, int count) {
            for (int i = 0; i < count; ++i) {
                // A pixel's wet paint goes entirely or stays: a top byte of 127 clears it, 128
                // keeps it.
                const bool mostly_selected = whole_rectangle || image[size_t(index + i)] >> 24 < 128;
                pixels[i] = mostly_selected ? 0 : pixels[i];
            }
        });
    }
}

}  // namespace canvora
