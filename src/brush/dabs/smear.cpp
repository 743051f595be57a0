#include "brush/dabs/dab_walk.h"
#include "brush/dabs/wrapped_copies.h"
#include "brush/paper/paper.h"
#include "picture/compositing/sampling.h"
#include "picture/compositing/visible_colors.h"
#include "picture/pixels/color_math.h"
#include "platform/base/cpu.h"

#include <cstring>
#include <vector>

// Brushes that push the paint about: each pixel takes the color that lies behind it against
// the direction of the stroke, further away the more the dab covers it.

namespace canvora {

namespace {

constexpr int block = 16;               // runs are worked on in whole blocks; all buffers have room for that

// Where colors come from, along the rows or along the columns.
struct SmearAxis {
    Fixed shift = 0;                    // at a weight of 1.0
    int64_t first = INT64_MIN, last = INT64_MAX;    // 16.16

    int64_t from(int place, int weight) const
    {
        return std::clamp((int64_t(place) << 16) - ((int64_t(shift) * weight + 0x8000) >> 16), first, last);
    }
    // Pixels before and after a dab that it may read: one more for rounding, one for the neighbor.
    int before() const { return std::max(shift >> 16, 0) + 2; }
    int after() const { return -std::min(shift >> 16, 0) + 2; }
};

// The same within a copy of the surroundings, in 32 bits so that loops over it are vectorised.
struct WindowAxis {
    int32_t whole_shift;
    uint32_t shift_fraction;
    int32_t first, last;                // 16.16; they also keep reads inside the copy

    WindowAxis(const SmearAxis& axis, int start, int end) : whole_shift(axis.shift >> 16), shift_fraction(axis.shift & 0xFFFF)
    {
        const int64_t origin = int64_t(start) << 16, limit = (int64_t(end - 1) << 16) - 1;
        first = int32_t(std::clamp(axis.first, origin, limit) - origin);
        last = int32_t(std::clamp(axis.last, origin, limit) - origin);
    }
    int32_t from(int place, int weight) const
    {
        const int32_t way = whole_shift * weight + int32_t((shift_fraction * uint32_t(weight) + 0x8000) >> 16);
        return std::min(std::max((place << 16) - way, first), last);
    }
};

// blend_to_nearest for one channel.
inline uint32_t blend_channel(const uint32_t (&four)[4], int shift, int x_fraction, int y_fraction)
{
    const auto column = [&](uint32_t above, uint32_t below) {
        const int upper = above >> shift & 0xFF, lower = below >> shift & 0xFF;
        return upper * 64 + ((lower - upper) * y_fraction >> 9);
    };
    const int left = column(four[0], four[2]), right = column(four[1], four[3]);
    return uint32_t(((left >> 1) + ((right - left) * x_fraction >> 16) + 16) >> 5) << shift;
}

// Fetches the colors for a run that begins at `x`, `y` of the copy.
template <bool smooth>
CANVORA_WIDE_LOOPS void drag_run(uint32_t* __restrict out, const uint16_t* __restrict weights, int count,
                                 const uint32_t* __restrict window, int width, const WindowAxis& across_axis,
                                 const WindowAxis& down_axis, int x, int y)
{
    const WindowAxis across = across_axis, down = down_axis;
    for (int done = 0; done < count; done += block, out += block, weights += block) {
        int32_t from_x[block], from_y[block], place[block];
        for (int i = 0; i < block; ++i) {
            const int rounding = smooth ? 0 : 0x8000;
            from_x[i] = across.from(x + done + i, weights[i]) + rounding;
            from_y[i] = down.from(y, weights[i]) + rounding;
            place[i] = (from_y[i] >> 16) * width + (from_x[i] >> 16);
        }
        if constexpr (smooth) {
            uint32_t upper[2 * block], lower[2 * block];
            for (int i = 0; i < block; ++i) {
                std::memcpy(&upper[2 * i], window + place[i], 8);
                std::memcpy(&lower[2 * i], window + place[i] + width, 8);
            }
            for (int i = 0; i < block; ++i) {
                const uint32_t four[] = {upper[2 * i], upper[2 * i + 1], lower[2 * i], lower[2 * i + 1]};
                const int x_fraction = from_x[i] >> 1 & 0x7FFF, y_fraction = from_y[i] >> 1 & 0x7FFF;
                out[i] = blend_channel(four, 0, x_fraction, y_fraction) | blend_channel(four, 8, x_fraction, y_fraction) |
                         blend_channel(four, 16, x_fraction, y_fraction);
            }
        } else {
            for (int i = 0; i < block; ++i)
                out[i] = window[place[i]];
        }
    }
}

struct Smear {
    bool grainy, smooth;                // weighed by the grain too; between pixels, not from whole ones
    bool selected;                      // the selection counts
    SmearAxis across, down;

    Smear(int method, const Picture& target, const DabPaintParams& params)
        : grainy(method == smear_smooth_grain_method || method == smear_rough_grain_method),
          smooth(method == smear_smooth_method || method == smear_smooth_grain_method),
          selected(params.selection_mode != SelectionMode::everywhere)
    {
        // At the largest weight. A tap only lays its paint.
        const Fixed distance = stroke.direction == no_direction ? 0 : mtb_fixed_mul(params.grain.level, stroke.dab_size);
        const auto axis = [&](Fraction part, int size) {
            const Fixed shift = mtb_fixed_div(mtb_fixed_mul(distance, part >> 14), weight(255, 255, 255));
            // As in sampling.h: almost all the way to the last pixel.
            const int64_t last = std::max<int64_t>((int64_t(size - 1) << 16) - 1, 0);
            return picture_wraps(target) ? SmearAxis{shift} : SmearAxis{shift, 0, last};
        };
        across = axis(mtb_fraction_cos(stroke.direction), target.width);
        down = axis(mtb_fraction_sin(stroke.direction), target.height);
    }

    // Returns how far the pixel is dragged; 65,536 is 1.0.
    int weight(int coverage, int grain, int free) const
    {
        if (!selected)
            return grainy ? coverage * grain : coverage * 256;
        return grainy ? grain * coverage * free >> 8 : coverage * free;
    }

    // Straight from the tiles.
    uint32_t color(const Picture& picture, int x, int y, int weight) const
    {
        const auto at = [&](int64_t column, int64_t row) {
            const bool inside = column >= 0 && column < picture.width && row >= 0 && row < picture.height;
            const Tile* tile = inside ? load_tile(picture.image, int(column) / tile_side, int(row) / tile_side) : nullptr;
            return tile ? tile->pixels[row % tile_side * tile_side + column % tile_side]
                        : get_picture_pixel(picture, int(column), int(row));
        };
        const int64_t from_x = across.from(x, weight), from_y = down.from(y, weight);
        const int64_t column = from_x >> 16, row = from_y >> 16;
        const bool hides = hides_pixels(picture);
        if (hides || !smooth) {
            const uint32_t nearest = at((from_x + 0x8000) >> 16, (from_y + 0x8000) >> 16);
            if (is_hidden(picture, nearest))
                return at(x, y);
            if (!smooth)
                return nearest;
        }
        const std::array four = {at(column, row), at(column + 1, row), at(column, row + 1), at(column + 1, row + 1)};
        const uint32_t mixed = blend_to_nearest({{four[0], four[1]}, {four[2], four[3]}, int(from_x >> 1 & 0x7FFF),
                                                 int(from_y >> 1 & 0x7FFF)});
        if (!hides || !top_bytes_differ(four))
            return mixed;
        const float right = float(from_x & 0xFFFF) / fixed_one, lower = float(from_y & 0xFFFF) / fixed_one;
        const std::array parts = {(1 - right) * (1 - lower), right * (1 - lower), (1 - right) * lower, right * lower};
        return weigh_by_opacity(four, parts, clear_top_byte(picture), mixed);
    }
};

// A thin dab covers little of the rectangle that it may read: copying that would cost the most.
bool is_worth_copying(const DabArea& area, const DabMask& mask)
{
    constexpr int64_t copies_for_a_sample = 32, longest_side = 16'000;
    const int64_t width = area.right - area.left, height = area.bottom - area.top;
    return width * height <= copies_for_a_sample * int64_t(mask.coverage.size()) && std::max(width, height) <= longest_side;
}

void weigh_run(const Smear& smear, uint16_t* weights, const uint8_t* coverage, const uint8_t* grain, const uint32_t* before,
               int flip, int count)
{
    if (!smear.selected && !grain) {
        for (int done = 0; done < count; done += block) {
            uint8_t levels[block];
            std::memcpy(levels, coverage + done, block);
            for (int i = 0; i < block; ++i)
                weights[done + i] = uint16_t(levels[i] * 256);
        }
        return;
    }
    for (int i = 0; i < count; ++i)
        weights[i] = uint16_t(smear.weight(coverage[i], grain ? grain[i] : 0, smear.selected ? int(before[i] >> 24) ^ flip : 0));
}

// Turns the weights of the drag into those of the paint color: by the coverage, or else by themselves.
void weigh_tint(uint16_t* __restrict weights, const uint8_t* __restrict coverage_or_null, int tint, int count)
{
    for (int done = 0; done < count; done += block) {
        for (int i = done; i < done + block; ++i)
            weights[i] = uint16_t(coverage_or_null ? tint * coverage_or_null[i] : tint * weights[i] >> 8);
    }
}

// The colors of the dab and the weights of the paint color in them, in the order of the mask's coverage.
struct MovedPixels {
    std::vector<uint32_t> colors;
    std::vector<uint16_t> weights;
    uint32_t untinted = 0, end = 0;     // runs that follow each other are tinted together: short ones cost more

    void tint(uint32_t paint_color)
    {
        std::array<uint32_t, max_noise_run> paint;
        paint.fill(paint_color);
        while (untinted < end) {
            const int count = std::min(int(end - untinted), max_noise_run);
            mix_run(&colors[untinted], paint.data(), &weights[untinted], count);
            untinted += uint32_t(count);
        }
    }
    void tint_later(const ClippedRun& run, uint32_t paint_color)
    {
        if (run.coverage != end) {
            tint(paint_color);
            untinted = run.coverage;
        }
        end = run.coverage + uint32_t(run.count);
    }
};

// Not in whole blocks: the last one could reach beyond the tile.
CANVORA_WIDE_LOOPS void store_colors(uint32_t* __restrict pixels, const uint32_t* __restrict colors, int count)
{
    for (int i = 0; i < count; ++i)
        pixels[i] = (pixels[i] & 0xFF000000) | (colors[i] & 0xFFFFFF);
}

}  // namespace

void write_dab_direct(const DabMask& mask, DabPlace place, Picture& target, const DabPaintParams& params)
{
    static Surroundings window;
    static MovedPixels moved;
    static std::vector<uint32_t> before;            // of one run, where the selection counts
    if (stroke.direction == no_direction && !stroke.is_tap)
        return;
    place_paper_grain();
    mark_document_changed();
    const DabArea area = dab_rect_at_point(mask, place);
    if (area.right <= 0 || area.bottom <= 0 || area.left >= target.width || area.top >= target.height)
        return;

    const Smear smear(current_brush.method.method, target, params);
    const DabArea reach = {std::max(area.top, 0) - smear.down.before(), std::max(area.left, 0) - smear.across.before(),
                           std::min(area.bottom, target.height) + smear.down.after(),
                           std::min(area.right, target.width) + smear.across.after()};
    const bool copied = is_worth_copying(reach, mask);
    if (copied) {
        window.read(target, reach);
        const int width = reach.right - reach.left;
        if (hides_pixels(target))
            spread_visible_colors({window.pixels.data(), size_t(width) * size_t(reach.bottom - reach.top)}, width,
                                  clear_top_byte(target));
    }
    const WindowAxis across(smear.across, reach.left, reach.right), down(smear.down, reach.top, reach.bottom);
    const auto drag = smear.smooth ? drag_run<true> : drag_run<false>;
    moved.colors.resize(std::max(moved.colors.size(), mask.coverage.size() + block));
    moved.weights.resize(moved.colors.size());
    moved.untinted = moved.end = 0;
    before.resize(size_t(mask.width));

    const int flip = params.selection_mode == SelectionMode::inside ? 255 : 0;
    const int tint = smear.grainy ? params.opacity.x258 : params.opacity.x257;
    for_each_run(mask, {area.top, area.left}, target.height, target.width, [&](const ClippedRun& run) {
        if (smear.selected)
            read_tiled_row(target.image, run.row, run.column, {before.data(), size_t(run.count)});
        const uint8_t* grain = smear.grainy ? get_paper_grain_row(run.column, run.row, run.count) : nullptr;
        const uint8_t* coverage = &mask.coverage[run.coverage];
        uint32_t* colors = &moved.colors[run.coverage];
        uint16_t* weights = &moved.weights[run.coverage];
        weigh_run(smear, weights, coverage, grain, before.data(), flip, run.count);
        if (copied) {
            drag(colors, weights, run.count, window.pixels.data(), reach.right - reach.left, across, down,
                 run.column - reach.left, run.row - reach.top);
        } else {
            for (int i = 0; i < run.count; ++i)
                colors[i] = smear.color(target, run.column + i, run.row, weights[i]);
        }

        if (tint != 0)
            weigh_tint(weights, smear.grainy ? nullptr : coverage, tint, run.count);
        if (tint != 0 && !smear.selected)
            moved.tint_later(run, params.paint_color);
        for (int i = 0; smear.selected && i < run.count; ++i) {
            if (int(before[size_t(i)] >> 24) == flip)       // protected
                colors[i] = before[size_t(i)];
            else if (tint != 0)
                colors[i] = mix_pixels(colors[i], params.paint_color, weights[i]);
        }
    });
    moved.tint(params.paint_color);
    for_each_dab_tile(mask, place, target, target.image, [&](const DabTile& tile) {
        for_each_run(mask, tile.dab, tile.height, tile.width, [&](const ClippedRun& run) {
            store_colors(tile.tile->pixels + run.row * tile_side + run.column, &moved.colors[run.coverage], run.count);
        });
    });
}

}  // namespace canvora
