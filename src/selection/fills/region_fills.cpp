#include "selection/fills/region_fills.h"

#include "floaters/list/annotations.h"
#include "picture/document/picture.h"
#include "picture/pixels/luminance.h"
#include "picture/undo/undo.h"
#include "platform/base/cpu.h"
#include "selection/fills/bucket_settings.h"
#include "selection/fills/fill_rendering.h"
#include "selection/fills/seed_fill.h"

#include <cstdlib>

namespace canvora {

namespace {

CANVORA_WIDE_LOOPS void test_colors(const uint32_t* __restrict pixels, uint8_t* __restrict inside, int count,
                                    uint32_t seed, int largest_sum)
{
    for (int i = 0; i < count; ++i)
        inside[i] = color_distance(pixels[i], seed) <= largest_sum;
}

InsideTest likeness_test(const FillTarget& target, uint32_t seed)
{
    const int largest = bucket_settings.tolerance + bucket_settings.feather;
    if (target.plane) {
        return [=](int y, int x, std::span<uint8_t> inside) {
            read_plane_row(target.plane->plane, y, x, inside);
            for (uint8_t& value : inside)
                value = std::abs(value - int(seed >> 24)) <= largest;
        };
    }
    // The distance of two colors is the mean of their channels' distances, rounded down.
    const int largest_sum = largest == 0 && !bucket_settings.antialias ? 0 : 3 * largest + 2;
    return [=](int y, int x, std::span<uint8_t> inside) {
        visit_row(target.picture->image, y, x, int(inside.size()), [&](const uint32_t* pixels, int, int count) {
            test_colors(pixels, inside.data(), count, seed, largest_sum);
        });
    };
}

// Gets the source and the target's pixels of a whole row of a tile's part. Bit 0 of `marked` is the first pixel.
using MarkedRowFill = std::function<void(int row, int column, RowBits marked, uint32_t* pixels, const uint32_t* source)>;

bool fill_marked_rows(const FillTarget& target, const MarkedRegion& region, const Rect& rect, const FillRows& rows,
                      const MarkedRowFill& fill)
{
    const auto change = [&](int row, int column, std::span<uint32_t> pixels) {
        const int tile_column = column / tile_side;
        const RowBits marked = marked_bits(region, tile_column, row) & column_bits(tile_column, column, rect.right);
        if (!marked)
            return;
        uint32_t source[tile_side];
        rows(row, column, {source, pixels.size()});
        fill(row, column, marked >> column % tile_side, pixels.data(), source);
    };
    const auto touches = [&](const Rect& part) {
        return region.tiles[size_t(part.top / tile_side * region.columns + part.left / tile_side)] != nullptr;
    };
    return rows && change_target(target, {rect, bucket_undo_name, change, touches});
}

FillRows source_for(const FillTarget& target, const MarkedRegion& region, Point seed)
{
    return begin_fill_source({target.picture, region.bounds, seed, nullptr, &region});
}

bool fill_region(const FillTarget& target, const MarkedRegion& region, Point seed)
{
    const auto fill = [&](int, int, RowBits marked, uint32_t* pixels, const uint32_t* source) {
        for_each_bit_run(marked, [&](int first, int count) {
            if (!target.plane)
                return copy_fill_colors(pixels + first, source + first, count);
            for (int i = first; i < first + count; ++i)
                pixels[i] = luminance_of(source[i]) << 24;
        });
    };
    return fill_marked_rows(target, region, region.bounds, source_for(target, region, seed), fill);
}

// The source is darkened by the top byte, not mixed with the old color.
bool fill_region_by_selection(const FillTarget& target, const MarkedRegion& region, Point seed)
{
    const auto fill = [](int, int, RowBits marked, uint32_t* pixels, const uint32_t* source) {
        for_each_bit_run(marked, [&](int first, int count) {
            for (int i = first; i < first + count; ++i) {
                const uint32_t top = pixels[i] >> 24, factor = top == 255 ? 0x10000 : top * 257;
                const auto channel = [&](int shift) { return (source[i] >> shift & 255) * factor >> 16 << shift; };
                pixels[i] = top << 24 | channel(16) | channel(8) | channel(0);
            }
        });
    };
    return fill_marked_rows(target, region, region.bounds, source_for(target, region, seed), fill);
}

// How much of the source a pixel takes, 0 to 256, by its distance to the seed's color.
struct Coverages {
    std::array<uint16_t, 256> edge, inner;
};

Coverages make_coverages(int tolerance, int feather)
{
    Coverages coverages;
    for (int distance = 0; distance < 256; ++distance) {
        const int beyond = std::max(distance - tolerance, 0);
        const int edge = 256 - beyond * 256 / (256 - tolerance);
        coverages.edge[size_t(distance)] = uint16_t(edge);
        coverages.inner[size_t(distance)] = uint16_t(beyond == 0 || beyond > feather ? edge : 256 - beyond * 256 / feather);
    }
    return coverages;
}

uint32_t cover_pixel(uint32_t pixel, uint32_t source, uint32_t coverage)
{
    const uint32_t red_blue = (source & 0xFF00FF) * coverage + (pixel & 0xFF00FF) * (256 - coverage);
    const uint32_t green = (source & 0xFF00) * coverage + (pixel & 0xFF00) * (256 - coverage);
    return (pixel & 0xFF000000) | (red_blue >> 8 & 0xFF00FF) | (green >> 8 & 0xFF00);
}

Rect bounds_with_margin(const Rect& bounds, const Picture& picture)
{
    return make_rect(bounds.top > 1 ? bounds.top - 2 : bounds.top, bounds.left > 1 ? bounds.left - 2 : bounds.left,
                     bounds.bottom < picture.height - 1 ? bounds.bottom + 2 : bounds.bottom,
                     bounds.right < picture.width - 1 ? bounds.right + 2 : bounds.right);
}

bool fill_region_antialiased(const FillTarget& target, const MarkedRegion& found, Point seed, uint32_t seed_color,
                             const Rect& limit)
{
    const BucketSettings settings = bucket_settings;
    const MarkedRegion grown = settings.antialias ? dilate_region(found, limit) : MarkedRegion(0, 0);
    const MarkedRegion& region = settings.antialias ? grown : found;
    const Rect rect = settings.antialias ? bounds_with_margin(found.bounds, *target.picture) : found.bounds;
    const Coverages coverages = make_coverages(settings.tolerance, settings.feather);
    const auto fill = [&](int row, int column, RowBits marked, uint32_t* pixels, const uint32_t* source) {
        const int tile_column = column / tile_side, shift = column % tile_side;
        // Without a feather, all that was found lies within the tolerance.
        const RowBits solid = settings.feather == 0 ? marked & marked_bits(found, tile_column, row) >> shift : 0;
        for_each_bit_run(solid, [&](int first, int count) { copy_fill_colors(pixels + first, source + first, count); });
        if (solid == marked)
            return;
        RowBits inner = marked;
        if (settings.antialias && (row == rect.top || row == rect.bottom - 1))
            inner = 0;
        else if (settings.antialias)
            inner &= (inner_bits(region, tile_column, row) & column_bits(tile_column, rect.left + 1, rect.right - 1)) >> shift;
        const auto cover = [&](RowBits bits, const std::array<uint16_t, 256>& coverage) {
            for_each_bit_run(bits & ~solid, [&](int first, int count) {
                for (int i = first; i < first + count; ++i)
                    pixels[i] = cover_pixel(pixels[i], source[i], coverage[size_t(color_distance(pixels[i], seed_color) / 3)]);
            });
        };
        cover(inner, coverages.inner);
        cover(marked & ~inner, coverages.edge);
    };
    return fill_marked_rows(target, region, rect, source_for(target, found, seed), fill);
}

}  // namespace

// Annotations in what `fill` fills get new names, which belong to its step. Passes on whether the region was filled.
template <class Fill> static bool fill_and_relabel(const FillTarget& target, const MarkedRegion& region, Fill fill)
{
    const Identity older;
    if (!fill())
        return false;
    UndoRecord* newest = newest_undo_record(current_picture);
    UndoRecord* step = newest && newest->identity.number > older.number ? newest : nullptr;
    if (!target.plane)
        relabel_annotations(*current_picture, *target.picture, step, [&](Point point) {
            return bool(marked_bits(region, point.h / tile_side, point.v) >> point.h % tile_side & 1);
        });
    return true;
}

bool fill_color_region(const FillTarget& target, Point seed, const Rect& limit)
{
    uint32_t seed_pixel = 0;
    read_target_row(target, seed.v, seed.h, {&seed_pixel, 1});
    MarkedRegion region(target.picture->height, target.picture->width);
    seed_fill_region(region, seed, limit, likeness_test(target, seed_pixel));
    const bool solid = target.plane || mtb_empty_rect(region.bounds) || (!bucket_settings.antialias && bucket_settings.feather == 0);
    return fill_and_relabel(target, region, [&] {
        return solid ? fill_region(target, region, seed) : fill_region_antialiased(target, region, seed, seed_pixel, limit);
    });
}

bool fill_selection_region(const FillTarget& target, Point seed, const Rect& limit)
{
    const uint32_t threshold = uint32_t(bucket_settings.mask_threshold / 257);
    MarkedRegion region(target.picture->height, target.picture->width);
    seed_fill_region(region, seed, limit, [&](int y, int x, std::span<uint8_t> inside) {
        visit_row(target.picture->image, y, x, int(inside.size()), [&](const uint32_t* pixels, int, int count) {
            for (int i = 0; i < count; ++i)
                inside[size_t(i)] = pixels[i] >> 24 > threshold;
        });
    });
    return fill_and_relabel(target, region, [&] {
        return target.plane ? fill_region(target, region, seed) : fill_region_by_selection(target, region, seed);
    });
}

}  // namespace canvora
