#include "bench.h"

#include "brush/dab.h"
#include "brush/expressions.h"
#include "brush/methods.h"
#include "foundation/fixed_math.h"
#include "foundation/random.h"
#include "picture/picture.h"
#include "picture/sampling.h"
#include "picture/tile_ring.h"
#include "picture/undo.h"
#include "platform/memory.h"

#include <algorithm>

// Whole dabs of the soft round brush in one long stroke, with spacing, expressions and undo.
// A dab of radius r covers about 3.1 r^2 pixels: compare with limit.copy.

namespace canvora::bench {

static constexpr int side = 4000;
static Owned<Picture> picture;

static bool open_canvas()
{
    memory_budget = {5'000 * tile_bytes + 500'000, 0};
    if (!init_tile_pool(false))
        return false;
    set_undo_levels(1);                 // steps take the memory of those before
    init_noise_tables();
    picture = new_document_picture(side, side, {});
    if (!picture)
        return false;
    fill_picture_rect(*picture, whole_picture(*picture), 0xFFFFFF, true, false);
    return true;
}

static void close_canvas()
{
    stroke_target = nullptr;
    stroke.undo = nullptr;
    picture.reset();
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

static void choose_soft_round(int radius)
{
    current_brush = {};
    current_brush.dab.max_size = radius * fixed_one;
    current_brush.dab.min_size = current_brush.dab.max_size * 3 / 10;
}

// Lays dabs along the way to `to`, which becomes `from`.
static int paint_line(StrokePoint& from, const StrokePoint& to, Fixed& left)
{
    const Fixed dx = to.x - from.x, dy = to.y - from.y;
    Fixed length = fixed_hypot(dx, dy);
    DabState dab{from, 3 * fixed_one, mtb_fixed_div(dx, length), mtb_fixed_div(dy, length)};
    int dabs = 0;
    while (length >= left) {
        dab.point.x += mtb_fixed_mul(dab.ux, left);
        dab.point.y += mtb_fixed_mul(dab.uy, left);
        paint_dab(dab);
        ++dabs;
        length -= left;
        const BrushMethodSettings& method = current_brush.method;
        left = std::max(mtb_fixed_mul(method.spacing, current_dab_size), method.min_spacing);
    }
    left -= length;
    from = to;
    return dabs;
}

// Shades an area to and fro, each line a radius below the last one.
template <int radius> static double paint_stroke()
{
    constexpr int extent = 1200;
    choose_soft_round(radius);
    if (!build_dab_set(current_brush.dab))
        return 0;
    set_paint_color(0x204060);
    set_brush_method_procs();
    stroke_target = picture.get();
    int dabs = 0;
    const double seconds = seconds_of([&] {
        stroke.undo = new_image_undo_record(*picture, false, 1);
        StrokePoint from{1000 * fixed_one, 1000 * fixed_one, 0, fixed_one, 0, 0};
        Fixed left = fixed_one;
        for (int line = 0; line * radius < extent; ++line) {
            for (int i = 1; i <= extent / 20; ++i) {
                StrokePoint to = from;
                to.x += (line % 2 ? -20 : 20) * fixed_one;
                to.y += radius * fixed_one / (extent / 20);
                dabs += paint_line(from, to, left);
            }
        }
    });
    return dabs / seconds;
}

static double build_set()
{
    choose_soft_round(50);
    return 1e3 * seconds_of([] { (void)build_dab_set(current_brush.dab); });
}

std::span<const Workload> paint_workloads()
{
    static constexpr Workload rows[] = {
        {"paint.r5", "dabs/s", paint_stroke<5>, open_canvas, close_canvas},
        {"paint.r20", "dabs/s", paint_stroke<20>, open_canvas, close_canvas},
        {"paint.r100", "dabs/s", paint_stroke<100>, open_canvas, close_canvas},
        {"brush.build", "ms", build_set},
    };
    return rows;
}

}  // namespace canvora::bench
