#include "bench.h"
#include "picture/pixels/blenders.h"
#include "picture/pixels/color_math.h"

#include <algorithm>
#include <cstdint>
#include <vector>

// Laying a partly transparent object over a canvas of the same size, in runs as long as a
// tile is wide. Both lie in memory: this measures the blenders, not how rows are read.

namespace canvora::bench {

static constexpr int side = 4000, tile_width = 120;
static std::vector<uint32_t> canvas, object;

static bool make_pictures()
{
    init_noise_tables();
    canvas.resize(side * side);
    object.resize(side * side);
    uint32_t noise = 1;
    for (int i = 0; i < side * side; ++i) {
        canvas[i] = noise = noise * 1664525 + 1013904223;
        object[i] = (noise ^ noise >> 9) & 0x7FFFFFFF;
    }
    return true;
}

static void free_pictures()
{
    canvas = {};
    object = {};
}

template <CompositeMethod method> static double lay_object()
{
    const RowBlender blend = select_composite_method({.method = method, .opacity = 0xC000, .floater_mask_on = true});
    const double seconds = seconds_of([&] {
        for (int row = 0; row < side * side; row += side)
            for (int column = 0; column < side; column += tile_width)
                blend(&canvas[row + column], &object[row + column], std::min(tile_width, side - column));
    });
    return side * side / seconds / 1e6;
}

std::span<const Workload> blend_workloads()
{
    static constexpr Workload rows[] = {
        {"blend.normal", "Mpx/s", lay_object<composite_normal>, make_pictures, free_pictures},
        {"blend.multiply", "Mpx/s", lay_object<composite_multiply>, make_pictures, free_pictures},
        {"blend.screen", "Mpx/s", lay_object<composite_screen>, make_pictures, free_pictures},
        {"blend.overlay", "Mpx/s", lay_object<composite_overlay>, make_pictures, free_pictures},
    };
    return rows;
}

}  // namespace canvora::bench
