#include "picture/view/canvas_tiles.h"
#include "platform/base/cpu.h"

#include <algorithm>
#include <array>
#include <cstring>

// Averages in three steps that work on many bytes at once: sums down the rows of a block, sums
// across it, and the division. Each block size has loops of its own.

namespace canvora {

constexpr int channels = 4, row_channels = tile_side * channels;

template <int step>
CANVORA_WIDE_LOOPS static void add_down(const uint8_t* __restrict rows, ptrdiff_t row_bytes, uint16_t* __restrict out,
                                        int count)
{
    for (int i = 0; i < count; ++i) {
        uint16_t sum = 0;
        for (int row = 0; row < step; ++row)
            sum = uint16_t(sum + rows[row * row_bytes + i]);
        out[i] = sum;
    }
}

// All channels of a pixel are added as one number: no sum of 144 pixels leaves its 16 bits.
template <int step> static void add_across(const uint16_t* sums, uint16_t* out, int blocks)
{
    for (int i = 0; i < blocks; ++i, sums += step * channels, out += channels) {
        uint64_t total = 0;
        for (int column = 0; column < step; ++column) {
            uint64_t sum;
            std::memcpy(&sum, sums + column * channels, sizeof sum);
            total += sum;
        }
        std::memcpy(out, &total, sizeof total);
    }
}

// Exact: the sums are at most 255 times the divisor, and that is at most 144.
CANVORA_WIDE_LOOPS static void divide(const uint16_t* __restrict sums, uint8_t* __restrict out, int count, uint32_t divisor)
{
    const uint32_t reciprocal = ((1 << 23) + divisor - 1) / divisor, half = divisor / 2;
    for (int i = 0; i < count; ++i)
        out[i] = uint8_t((sums[i] + half) * reciprocal >> 23);
}

template <int step> static void average_row(const uint32_t* rows, int row_width, uint32_t* out, int blocks)
{
    alignas(64) uint16_t down[row_channels], across[row_channels];
    add_down<step>(reinterpret_cast<const uint8_t*>(rows), ptrdiff_t(row_width) * channels, down, blocks * step * channels);
    add_across<step>(down, across, blocks);
    divide(across, reinterpret_cast<uint8_t*>(out), blocks * channels, step * step);
}

static uint32_t average_pixels(const uint32_t* pixels, int row_width, int width, int height)
{
    uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        int sum = width * height / 2;
        for (int i = 0; i < width * height; ++i)
            sum += int(pixels[i / width * row_width + i % width] >> shift & 255);
        result |= uint32_t(sum / (width * height)) << shift;
    }
    return result;
}

ComposedTile average_blocks(const ComposedTile& tile, const Rect& part, int step, const Rect& picture)
{
    static constexpr void (*by_step[])(const uint32_t*, int, uint32_t*, int) = {
        nullptr,        nullptr, average_row<2>, average_row<3>, average_row<4>,  average_row<5>, average_row<6>,
        nullptr,        average_row<8>, nullptr, average_row<10>, nullptr, average_row<12>};
    alignas(64) static std::array<uint32_t, tile_pixels> averages;
    const int width = tile_side / step, top = part.top % tile_side, left = part.left % tile_side;
    for (int y = top; y < top + rect_height(part); y += step)
        by_step[step](tile.pixels + y * tile.row_width + left, tile.row_width,
                      &averages[size_t(y / step * width + left / step)], rect_width(part) / step);

    // Blocks over the picture's edge, beyond which the tile holds anything.
    const auto average_again = [&](int x, int y) {
        const int row = y % tile_side, column = x % tile_side;
        averages[size_t(row / step * width + column / step)] =
            average_pixels(tile.pixels + row * tile.row_width + column, tile.row_width, std::min(step, picture.right - x),
                           std::min(step, picture.bottom - y));
    };
    for (int y = part.top; part.right > picture.right && y < part.bottom; y += step)
        average_again(part.right - step, y);
    for (int x = part.left; part.bottom > picture.bottom && x < part.right; x += step)
        average_again(x, part.bottom - step);
    return {averages.data(), width};
}

}  // namespace canvora
