#include "floaters/transforms/flattening.h"

#include "floaters/transforms/final_pixels.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"

#include <algorithm>
#include <span>

namespace canvora {

bool flatten_tile(const Picture& document, Picture& copy, int column, int row, bool keep_selection)
{
    Tile* const tile = load_tile_to_change(copy.image, column, row);
    if (!tile)
        return false;
    const TilePin pin(tile);
    const int top = row * tile_side, left = column * tile_side;
    const Rect part = make_rect(top, left, std::min(top + tile_side, document.height), std::min(left + tile_side, document.width));
    composite_picture_rect(document, part, tile->pixels, tile_side);
    if (!keep_selection) {
        for (uint32_t& pixel : std::span(tile->pixels, tile_pixels))
            pixel |= 0xFF000000;
    }
    return true;
}

bool flatten_picture(Picture& document, Picture& copy, bool keep_selection)
{
    const FinalPixels final_pixels({&document});
    bool complete = final_pixels.complete;
    visit_tiles(whole_picture(document), [&](int column, int row, const Rect& part) {
        complete = complete && flatten_tile(document, copy, column, row, keep_selection) &&
                   !update_progress(part.top * 0xFFFF / document.height);
    });
    user_abort = false;
    return complete;
}

}  // namespace canvora
