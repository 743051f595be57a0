/*
 * Combines, clears and samples mask bytes, in which 0 is fully selected and 255 not at all. Both
 * copying directions go through combine_planes, which works row by row on the target's size and
 * leaves the arithmetic to combine_mask_run.
 */
#include "selection/masks/mask_planes.h"

#include "picture/compositing/sampling.h"
#include "picture/document/picture.h"
#include "platform/base/cpu.h"
#include "selection/outlines/byte_rows.h"

namespace canvora {

CANVORA_WIDE_LOOPS
void combine_mask_run(uint8_t* __restrict target, const uint8_t* __restrict source, int count, MaskOperation operation)
{
    switch (operation) {
    case MaskOperation::replace:
        std::copy_n(source, count, target);
        break;
    case MaskOperation::add:
        // Since low bytes are selected, adding lowers the value: 100 and 200 stand for 155 and 55
        // selected, together 210, stored as 45.
        for (int i = 0; i < count; ++i)
            target[i] = uint8_t(std::max(target[i] + source[i] - 255, 0));
        break;
    case MaskOperation::subtract:
        // Subtracting 200 from 100 leaves 155 - 55 = 100 selected, stored as 155.
        for (int i = 0; i < count; ++i)
            target[i] = uint8_t(std::min(target[i] + 255 - source[i], 255));
        break;
    case MaskOperation::intersect:
        // Multiplies the selected amounts, and 127 rounds to nearest: 100 and 200 give (155 * 55 +
        // 127) / 255 = 33, stored as 222. The largest sum, 65152, still fits 16 bits.
        for (int i = 0; i < count; ++i)
            target[i] = uint8_t(255 - uint16_t((255 - target[i]) * (255 - source[i]) + 127) / 255);
        break;
    }
}

static void combine_planes(const BytePlane& target, const BytePlane& source, MaskOperation operation)
{
    std::vector<uint8_t> written(size_t(target.width)), read(written.size());
    for (int row = 0; row < target.height; ++row) {
        read_byte_row(source, row, 0, read);
        // Replacing overwrites the whole buffer, so the target needn't be read.
        if (operation != MaskOperation::replace)
            read_byte_row(target, row, 0, written);
        combine_mask_run(written.data(), read.data(), target.width, operation);
        write_byte_row(target, row, 0, written);
    }
}

void copy_mask_plane_tiles(Picture& owner, MaskPlane& plane, MaskOperation operation)
{
    combine_planes(bytes_of(owner, nullptr), bytes_of(owner, &plane), operation);
}

void copy_picture_to_mask_plane_tiles(Picture& owner, MaskPlane& plane, MaskOperation operation)
{
    combine_planes(bytes_of(owner, &plane), bytes_of(owner, nullptr), operation);
}

void clear_mask_plane_rect(MaskPlane& plane, const Rect& rect)
{
    for (int row = rect.top; row < rect.bottom; ++row) {
        change_row<uint8_t>(plane.plane, row, rect.left, rect_width(rect),
                            [](uint8_t* bytes, int, int count) { std::fill_n(bytes, count, 255); });
    }
}

void clear_stored_mask_rect(const Mask& mask, const Rect& rect)
{
    if (mask.plane)
        clear_mask_plane_rect(*mask.plane, rect);
}

uint8_t sample_mask_plane_bilinear(const Picture& owner, const MaskPlane& plane, Fixed x, Fixed y)
{
    const auto inside = [](Fixed position, int size) {
        // Half a pixel is taken off because centers lie at one half: 2.75 becomes 2.25, pixel 2
        // with a quarter of pixel 3. The upper limit keeps the right neighbor inside: with size 10
        // the last left pixel is 8.
        return int(std::clamp<int64_t>(int64_t(position) - 0x8000, 0, std::max(((size - 1) << 16) - 1, 0)));
    };
    const int left = inside(x, owner.width), top = inside(y, owner.height);
    const auto at = [&](int right, int down) {
        return sample_mask_plane(owner, plane, (left >> 16) + right, (top >> 16) + down);
    };
    // Weights have 15 bits, so a quarter is 0x2000.
    return uint8_t(blend_four_pixels({{at(0, 0), at(1, 0)}, {at(0, 1), at(1, 1)}, left >> 1 & 0x7FFF, top >> 1 & 0x7FFF}));
}

}  // namespace canvora
