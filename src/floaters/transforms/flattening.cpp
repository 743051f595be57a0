#include "floaters/transforms/flattening.h"

#include "floaters/transforms/final_pixels.h"
#include "foundation/dialogs/messages.h"
#include "picture/compositing/compositing.h"
#include "picture/document/picture.h"

#include <vector>

namespace canvora {

bool flatten_final_pixels(const Picture& document, Picture& copy, bool keep_selection,
                          const std::function<bool(int row)>& stops)
{
    bool complete = true;
    const uint32_t top_bits = keep_selection ? 0 : 0xFF000000;
    std::vector<uint32_t> pixels(tile_pixels);
    visit_tiles(whole_picture(document), [&](int, int, const Rect& part) {
        if (!complete)
            return;
        composite_picture_rect(document, part, pixels.data(), tile_side);
        for (uint32_t& pixel : pixels)
            pixel |= top_bits;
        for (int y = part.top; y < part.bottom; ++y) {
            const auto row = std::span(pixels).subspan(size_t(y - part.top) * tile_side, size_t(rect_width(part)));
            complete &= write_tiled_row(copy.image, y, part.left, row);
        }
        complete &= !(stops && stops(part.top));
    });
    return complete;
}

bool flatten_picture(Picture& document, Picture& copy, bool keep_selection)
{
    const FinalPixels final_pixels({&document});
    const auto stops = [&](int row) { return update_progress(row * 0xFFFF / document.height); };
    const bool complete = final_pixels.complete && flatten_final_pixels(document, copy, keep_selection, stops);
    user_abort = false;
    return complete;
}

}  // namespace canvora
