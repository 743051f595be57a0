#include "brush/dab_walk.h"
#include "brush/paper.h"
#include "picture/color_math.h"
#include "picture/sampling.h"

#include <vector>

// Brushes that push the paint about: each pixel takes the color that lies behind it against
// the direction of the stroke, further away the more the dab covers it.

namespace canvora {

namespace {

// The pixels under a dab and behind it, as they were before it. Beyond the edges of the
// picture they go on as those of sampling.h do.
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
                row[x - area.left] = get_picture_pixel(picture, x, y);
            for (int x = end; x < area.right; ++x)
                row[x - area.left] = get_picture_pixel(picture, x, y);
        }
    }

    const uint32_t* at(int x, int y) const
    {
        return &pixels[size_t(y - area.top) * (area.right - area.left) + (x - area.left)];
    }
};

struct Smear {
    bool grainy, smooth;                // weighed by the grain too; between pixels, not from whole ones
    int full_weight;
    int64_t across, down;               // how far the color moves at full weight, 16.16

    Smear(int method, const DabParams& params)
        : grainy(method == 25 || method == 27), smooth(method == 17 || method == 25)
    {
        const bool selected = params.selection_mode != 1;
        full_weight = grainy ? (selected ? 0xFD02 : 0xFE01) : selected ? 0xFE01 : 0xFF00;
        const Fixed distance = mtb_fixed_mul(params.grain.level, current_dab_size);
        across = mtb_fixed_mul(distance, mtb_fraction_cos(stroke.direction) >> 14);
        down = mtb_fixed_mul(distance, mtb_fraction_sin(stroke.direction) >> 14);
    }

    int weight(int coverage, int grain, int free, bool selected) const
    {
        if (!selected)
            return grainy ? coverage * grain : coverage * 256;
        return grainy ? grain * coverage * free >> 8 : coverage * free;
    }

    uint32_t color(const Surroundings& window, int x, int y, int weight) const
    {
        const int64_t from_x = (int64_t(x) << 16) - across * weight / full_weight;
        const int64_t from_y = (int64_t(y) << 16) - down * weight / full_weight;
        if (!smooth)
            return *window.at(int((from_x + 0x8000) >> 16), int((from_y + 0x8000) >> 16));
        const int column = int(from_x >> 16), row = int(from_y >> 16);
        const uint32_t *upper = window.at(column, row), *lower = window.at(column, row + 1);
        return blend_four_pixels({{upper[0], upper[1]}, {lower[0], lower[1]}, int(from_x >> 1 & 0x7FFF),
                                  int(from_y >> 1 & 0x7FFF)});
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

    const Smear smear(current_brush.method.method, params);
    const DabArea area = dab_area(mask, place);
    const int to_left = int(smear.across >> 16), to_top = int(smear.down >> 16);
    window.read(target, {area.top - std::max(to_top, 0) - 2, area.left - std::max(to_left, 0) - 2,
                         area.bottom - std::min(to_top, 0) + 2, area.right - std::min(to_left, 0) + 2});
    moved.resize(std::max(moved.size(), mask.coverage.size()));
    const bool selected = params.selection_mode != 1;
    const int flip = params.selection_mode == 3 ? 255 : 0;
    const int tint = smear.grainy ? params.opacity.x258 : params.opacity.x257;
    for_each_run(mask, {area.top, area.left}, target.height, target.width, [&](const ClippedRun& run) {
        const uint8_t* grain = smear.grainy ? get_paper_grain_row(run.column, run.row, run.count) : nullptr;
        const uint32_t* before = window.at(run.column, run.row);
        for (int i = 0; i < run.count; ++i) {
            const int coverage = mask.coverage[run.coverage + i], free = int(before[i] >> 24) ^ flip;
            uint32_t& color = moved[run.coverage + i];
            color = before[i];
            if (selected && free == 0)
                continue;
            const int weight = smear.weight(coverage, grain ? grain[i] : 0, free, selected);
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
