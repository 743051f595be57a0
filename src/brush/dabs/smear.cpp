#include "brush/dabs/dab_walk.h"
#include "brush/dabs/wrapped_copies.h"
#include "brush/paper/paper.h"
#include "picture/compositing/sampling.h"
#include "picture/pixels/color_math.h"

#include <cstring>
#include <vector>

// Brushes that push the paint about: each pixel takes the color that lies behind it against
// the direction of the stroke, further away the more the dab covers it.

namespace canvora {

namespace {

// The pixels under a dab and behind it, as they were before it.
struct Surroundings {
    DabArea area;
    std::vector<uint32_t> pixels;

    void read(const Picture& picture, const DabArea& wanted)
    {
        area = wanted;
        const int width = area.right - area.left;
        pixels.resize(std::max(pixels.size(), size_t(width) * (area.bottom - area.top)));
        const int left = std::clamp(area.left, 0, picture.width), right = std::clamp(area.right, left, picture.width);
        uint32_t* row = pixels.data();
        for (int y = area.top; y < area.bottom; ++y, row += width) {
            const bool inside = y >= 0 && y < picture.height && left < right;
            const int first = inside ? left : area.right, end = inside ? right : area.right;
            if (inside)
                read_tiled_row(picture.image, y, left, {row + (left - area.left), size_t(right - left)});
            for (int x = area.left; x < first; ++x)
                row[x - area.left] = pixel_beyond_edges(picture, x, y);
            for (int x = end; x < area.right; ++x)
                row[x - area.left] = pixel_beyond_edges(picture, x, y);
        }
    }

    const uint32_t* at(int x, int y) const
    {
        return &pixels[size_t(y - area.top) * (area.right - area.left) + (x - area.left)];
    }
};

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

struct Smear {
    bool grainy, smooth;                // weighed by the grain too; between pixels, not from whole ones
    bool selected;                      // the selection counts
    SmearAxis across, down;

    Smear(int method, const Picture& target, const DabParams& params)
        : grainy(method == smear_smooth_grain_method || method == smear_rough_grain_method),
          smooth(method == smear_smooth_method || method == smear_smooth_grain_method),
          selected(params.selection_mode != SelectionMode::everywhere)
    {
        const Fixed distance = mtb_fixed_mul(params.grain.level, current_dab_size);     // at the largest weight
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

    uint32_t color(const Surroundings& window, int x, int y, int weight) const
    {
        const int64_t from_x = across.from(x, weight), from_y = down.from(y, weight);
        if (!smooth)
            return *window.at(int((from_x + 0x8000) >> 16), int((from_y + 0x8000) >> 16));
        const int column = int(from_x >> 16), row = int(from_y >> 16);
        BilinearNeighbours four{.x_fraction = int(from_x >> 1 & 0x7FFF), .y_fraction = int(from_y >> 1 & 0x7FFF)};
        // In pairs, as they are read: the processor stalls on a pair that was written in halves.
        std::memcpy(four.upper.data(), window.at(column, row), sizeof four.upper);
        std::memcpy(four.lower.data(), window.at(column, row + 1), sizeof four.lower);
        return blend_to_nearest(four);
    }
};

}  // namespace

void write_dab_direct(const DabMask& mask, DabPlace place, Picture& target, const DabParams& params)
{
    static Surroundings window;
    static std::vector<uint32_t> moved;             // by the places of the mask's coverage
    if (stroke.direction == no_direction)
        return;
    place_paper_grain();
    mark_document_changed();

    const Smear smear(current_brush.method.method, target, params);
    const DabArea area = dab_area(mask, place);
    window.read(target, {std::max(area.top, 0) - smear.down.before(), std::max(area.left, 0) - smear.across.before(),
                         std::min(area.bottom, target.height) + smear.down.after(),
                         std::min(area.right, target.width) + smear.across.after()});
    moved.resize(std::max(moved.size(), mask.coverage.size()));
    const int flip = params.selection_mode == SelectionMode::inside ? 255 : 0;
    const int tint = smear.grainy ? params.opacity.x258 : params.opacity.x257;
    for_each_run(mask, {area.top, area.left}, target.height, target.width, [&](const ClippedRun& run) {
        const uint8_t* grain = smear.grainy ? get_paper_grain_row(run.column, run.row, run.count) : nullptr;
        const uint32_t* before = window.at(run.column, run.row);
        for (int i = 0; i < run.count; ++i) {
            const int coverage = mask.coverage[run.coverage + i], free = int(before[i] >> 24) ^ flip;
            uint32_t& color = moved[run.coverage + i];
            color = before[i];
            if (smear.selected && free == 0)
                continue;
            const int weight = smear.weight(coverage, grain ? grain[i] : 0, free);
            color = smear.color(window, run.column + i, run.row, weight);
            const int tint_weight = smear.grainy ? tint * weight >> 8 : tint * coverage;
            if (tint != 0)
                color = mix_pixels(color, params.paint_color, uint16_t(tint_weight));
        }
    });
    for_each_dab_tile(mask, place, target, target.image, [&](const DabTile& tile) {
        for_each_run(mask, tile.dab, tile.height, tile.width, [&](const ClippedRun& run) {
            uint32_t* pixels = tile.tile->pixels + run.row * tile_side + run.column;
            for (int i = 0; i < run.count; ++i)
                pixels[i] = (pixels[i] & 0xFF000000) | (moved[run.coverage + i] & 0xFFFFFF);
        });
    });
}

}  // namespace canvora
