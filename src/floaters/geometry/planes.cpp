#include "floaters/geometry/planes.h"

#include "foundation/dialogs/messages.h"
#include "picture/compositing/resampled_colors.h"
#include "picture/compositing/visible_colors.h"
#include "picture/document/picture.h"
#include "picture/pixels/resample.h"
#include "platform/base/cpu.h"

#include <cstring>

namespace canvora {

Plane image_plane(Picture& picture) { return {&picture.image, picture.height, picture.width}; }

void read_run(const Plane& plane, int row, int column, std::span<uint32_t> out)
{
    if (plane.is_mask)
        read_plane_row_to_alpha(*plane.buffer, row, column, out);
    else
        read_tiled_row(*plane.buffer, row, column, out);
}

bool write_run(const Plane& plane, int row, int column, std::span<const uint32_t> pixels)
{
    return plane.is_mask ? write_plane_row_from_alpha(*plane.buffer, row, column, pixels)
                         : write_tiled_row(*plane.buffer, row, column, pixels);
}

bool for_each_plane(Picture& from, Picture& to, const PlanePairVisitor& visit)
{
    const uint32_t failures = tile_failure_count;
    bool good = visit(image_plane(from), image_plane(to));
    auto target = to.masks.planes.begin();
    for (MaskPlane& mask : from.masks.planes)
        good = good && visit({&mask.plane, from.height, from.width, true}, {&target++->plane, to.height, to.width, true});
    return good && failures == tile_failure_count;
}

bool for_each_resampled_plane(Picture& from, Picture& to, const PlanePairVisitor& visit)
{
    return for_each_plane(from, to, visit) && resample_seen_colors(from, to);
}

bool resample_plane(const Plane& from, const Plane& to, const std::function<bool(int rows)>& stops)
{
    int read = 0, written = 0;
    const auto source = [&](std::span<uint32_t> row) { read_run(from, read++, 0, row); };
    const auto sink = [&](std::span<const uint32_t> row) {
        return !write_run(to, written++, 0, row) || (stops && stops(written));
    };
    return resample_rows(true, {from.height, from.width}, {to.height, to.width}, source, sink, false) == ResampleResult::done;
}

bool copy_plane_shifted(const Plane& from, const Plane& to, int dx, int dy, uint32_t fill)
{
    const int left = std::max(dx, 0), count = std::min(from.width + dx, to.width) - left;
    const std::vector<uint32_t> blank(size_t(to.width), fill);
    std::vector<uint32_t> row = blank;
    for (int y = 0; y < to.height; ++y) {
        const bool overlaps = count > 0 && y >= dy && y - dy < from.height;
        if (overlaps)
            read_run(from, y - dy, left - dx, std::span(row).subspan(size_t(left), size_t(count)));
        if (!write_run(to, y, 0, overlaps ? row : blank))
            return false;
    }
    return true;
}

bool render_blocks(const Plane& to, bool with_progress, const std::function<void(Block&)>& render)
{
    const auto block = std::make_unique<Block>();
    for (int top = 0; top < to.height; top += Block::side) {
        for (int left = 0; left < to.width; left += Block::side) {
            const int height = std::min(Block::side, to.height - top), width = std::min(Block::side, to.width - left);
            block->area = make_rect(top, left, top + height, left + width);
            block->count = height * width;
            render(*block);
            for (int y = 0; y < height; ++y) {
                if (!write_run(to, top + y, left, {&block->pixels[size_t(y * width)], size_t(width)}))
                    return false;
            }
        }
        if (with_progress && update_progress(int(int64_t(top) * fixed_one / to.height)))
            return false;
    }
    return true;
}

// Sampling copies the part of the source under some points into a patch, where it needs no tiles.

namespace {

struct Range {
    Fixed low, high;
};

struct Patch {
    const uint32_t* pixels;
    int left, top, width;
};

CANVORA_WIDE_LOOPS int find_inside(const Fixed* __restrict x, const Fixed* __restrict y, uint8_t* __restrict inside, int count,
                                   Range across, Range down)
{
    int found = 0;
    for (int i = 0; i < count; ++i) {
        inside[i] = (x[i] >= across.low) & (x[i] < across.high) & (y[i] >= down.low) & (y[i] < down.high);
        found += inside[i];
    }
    return found;
}

CANVORA_WIDE_LOOPS void clamp_points(const Fixed* __restrict from, Fixed* __restrict to, int count, Fixed shift, Fixed last)
{
    for (int i = 0; i < count; ++i)
        to[i] = std::min(std::max(from[i] - shift, 0), last);
}

CANVORA_WIDE_LOOPS Range range_of(const Fixed* values, int count)
{
    Fixed low = INT32_MAX, high = 0;
    for (int i = 0; i < count; ++i) {
        low = std::min(low, values[i]);
        high = std::max(high, values[i]);
    }
    return {low, high};
}

CANVORA_WIDE_LOOPS void take_nearest(Patch patch, const Fixed* __restrict x, const Fixed* __restrict y, uint32_t* __restrict out,
                                     int count)
{
    for (int i = 0; i < count; ++i)
        out[i] = patch.pixels[((y[i] >> 16) - patch.top) * patch.width + (x[i] >> 16) - patch.left];
}

// Where some of the four pixels are clearer than others, their colors are weighed by opacity.
void weigh_bilinear(Patch patch, const Fixed* x, const Fixed* y, uint32_t* out, int count, uint32_t clear)
{
    for (int i = 0; i < count; ++i) {
        const uint32_t* pixel = patch.pixels + ((y[i] >> 16) - patch.top) * patch.width + (x[i] >> 16) - patch.left;
        const float right = float(x[i] & 0xFFFF) / fixed_one, lower = float(y[i] & 0xFFFF) / fixed_one;
        // Beyond the last column or row there is nothing to read.
        const int column = right > 0, row = lower > 0 ? patch.width : 0;
        const uint32_t four[] = {pixel[0], pixel[column], pixel[row], pixel[row + column]};
        if (((four[0] ^ four[1]) | (four[0] ^ four[2]) | (four[0] ^ four[3])) >> 24) {
            const float weights[] = {(1 - right) * (1 - lower), right * (1 - lower), (1 - right) * lower, right * lower};
            out[i] = weigh_by_opacity(four, weights, clear, out[i]);
        }
    }
}

// The arithmetic of blend_four_pixels: first up and down, then left and right, each rounded down.
CANVORA_WIDE_LOOPS void take_bilinear(Patch patch, const Fixed* __restrict x, const Fixed* __restrict y, uint32_t* __restrict out,
                                      int count)
{
    constexpr int run = 240;
    int places[run];
    uint32_t upper[2 * run], lower[2 * run];
    for (; count > 0; count -= run, x += run, y += run, out += run) {
        const int piece = std::min(count, run);
        for (int i = 0; i < piece; ++i)
            places[i] = ((y[i] >> 16) - patch.top) * patch.width + (x[i] >> 16) - patch.left;
        for (int i = 0; i < piece; ++i) {
            std::memcpy(upper + 2 * i, patch.pixels + places[i], 8);
            std::memcpy(lower + 2 * i, patch.pixels + places[i] + patch.width, 8);
        }
        for (int i = 0; i < piece; ++i) {
            const int across = x[i] >> 1 & 0x7FFF, down = y[i] >> 1 & 0x7FFF;
            const auto channel = [&](int shift) {
                const auto mix = [](int from, int to, int way) { return from + ((to - from) * way >> 15); };
                const int left = mix(upper[2 * i] >> shift & 255, lower[2 * i] >> shift & 255, down);
                const int right = mix(upper[2 * i + 1] >> shift & 255, lower[2 * i + 1] >> shift & 255, down);
                return uint32_t(mix(left, right, across)) << shift;
            };
            out[i] = channel(0) | channel(8) | channel(16) | channel(24);
        }
    }
}

CANVORA_WIDE_LOOPS void fill_outside(uint32_t* __restrict pixels, const uint8_t* __restrict inside, int count, uint32_t outside)
{
    for (int i = 0; i < count; ++i)
        pixels[i] = inside[i] ? pixels[i] : outside;
}

// The points lie between the first and the last pixel.
void sample_points(const Plane& source, const Sampling& sampling, const Fixed* x, const Fixed* y, uint32_t* out, int count)
{
    const Range across = range_of(x, count), down = range_of(y, count);
    const int left = across.low >> 16, top = down.low >> 16;
    const int width = (across.high >> 16) - left + 2, height = (down.high >> 16) - top + 2;
    constexpr int most_pixels_for_a_point = 16;
    if (width * height > count * most_pixels_for_a_point) {
        const int half = count / 2;
        sample_points(source, sampling, x, y, out, half);
        sample_points(source, sampling, x + half, y + half, out + half, count - half);
        return;
    }
    // What lies beyond the last row or column has no weight, so it may hold anything.
    static std::vector<uint32_t> pixels(Block::side * Block::side * most_pixels_for_a_point);
    const int rows = std::min(height, source.height - top), columns = std::min(width, source.width - left);
    for (int row = 0; row < rows; ++row)
        read_run(source, top + row, left, {&pixels[size_t(row * width)], size_t(columns)});
    const Patch patch = {pixels.data(), left, top, width};
    (sampling.bilinear ? take_bilinear : take_nearest)(patch, x, y, out, count);
    if (sampling.bilinear && !source.is_mask && top_bytes_differ({pixels.data(), size_t(rows * width)}))
        weigh_bilinear(patch, x, y, out, count, sampling.outside & top_byte_bits);
}

}  // namespace

bool sample_block(const Plane& source, const Sampling& sampling, Block& block)
{
    const auto limited = [](int64_t value) { return Fixed(std::clamp<int64_t>(value, lowest_block_point + 1, INT32_MAX)); };
    std::array<uint8_t, Block::side * Block::side> inside;
    const int found = find_inside(block.x.data(), block.y.data(), inside.data(), block.count,
                                  {limited(sampling.left), limited(sampling.right)},
                                  {limited(sampling.top), limited(sampling.bottom)});
    if (found > 0) {
        std::array<Fixed, Block::side * Block::side> x, y;
        const Fixed shift = sampling.bilinear ? fixed_one / 2 : 0;
        clamp_points(block.x.data(), x.data(), block.count, shift, (source.width - 1) * fixed_one);
        clamp_points(block.y.data(), y.data(), block.count, shift, (source.height - 1) * fixed_one);
        sample_points(source, sampling, x.data(), y.data(), block.pixels.data(), block.count);
    }
    if (found < block.count)
        fill_outside(block.pixels.data(), inside.data(), block.count, sampling.outside);
    return found > 0;
}

}  // namespace canvora
