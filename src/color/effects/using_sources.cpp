/*
 * Turns a "Using" number into a source and reads from it one byte of strength per pixel. The
 * constructor settles the kind, and for a mask its owner and plane; read then fills a row at a
 * time.
 */
#include "color/effects/using_sources.h"

#include "brush/cloning/clone_rows.h"
#include "brush/paper/paper.h"
#include "picture/document/picture.h"
#include "picture/pixels/luminance.h"
#include "platform/base/cpu.h"
#include "selection/masks/mask_list.h"
#include "selection/outlines/byte_rows.h"

namespace canvora {

bool names_a_source(Picture& document, int number)
{
    // using_masks is 5, so 7 means mask 2, while 5 itself names nothing and 1 to 4 need no mask.
    return number >= using_masks ? number > using_masks && get_mask_by_number(document, number - using_masks)
                                 : number >= using_uniform;
}

UsingSource::UsingSource(Picture& document, int number)
{
    if (!names_a_source(document, number))
        return;
    // Folds all mask numbers into one kind: 7 becomes 5.
    kind = Using(std::min<int>(number, using_masks));
    if (kind == using_masks) {
        const Mask& mask = *get_mask_by_number(document, number - using_masks);
        owner = &owner_of_mask(document, mask);
        plane = mask.plane;
    }
}

CANVORA_WIDE_LOOPS static void take_luminance(const uint32_t* __restrict pixels, int count, uint8_t* __restrict out)
{
    // The division drops the fraction, so 12799 hundredths give 127.
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t(luminance_hundredths(pixels[i]) / 100);
}

void UsingSource::read(const Block& block, int row, uint8_t* out) const
{
    const std::span<uint8_t> bytes(out, size_t(block.width()));
    const uint32_t* pixels = block.row(row);
    switch (kind) {
    case using_uniform: std::ranges::fill(bytes, 255); break;
    case using_paper: read_paper_grain_row(row, block.area.left, bytes); break;
    case using_luminance: take_luminance(pixels, block.width(), out); break;
    case using_clone_source: {
        // Holds one tile's width, which a block must not exceed. Pixels the clone source leaves
        // unwritten stay 0.
        uint32_t cloned[tile_side] = {};
        read_clone_source_pixels(row, block.area.left, {cloned, bytes.size()});
        take_luminance(cloned, block.width(), out);
        break;
    }
    case using_masks:
        if (plane)
            return read_byte_row(bytes_of(*owner, plane), row, block.area.left, bytes);
        for (uint8_t& byte : bytes)
            byte = uint8_t(*pixels++ >> 24);
    }
}

}  // namespace canvora
