#include "bench.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/dab_set.h"
#include "brush/nozzles/nozzle.h"
#include "brush/settings/brush_choice.h"
#include "brush/strokes/stroke.h"
#include "picture/document/picture.h"
#include "shell/documents/documents.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <map>

// The slowest of the variants that come with the program. Each counts with its best run, so that
// a busy machine doesn't make one of so many look slow.

namespace canvora::bench {

static constexpr int side = 1600, radius = 100;
static constexpr double least_speed = 20'000;       // pixels of stroke in a second

static std::map<std::string, double> best_seconds;  // by variant

static bool open_program()
{
    if (!start_whole_program() || !new_untitled_document({.width = side, .height = side}))
        return false;
    clone_source_picture = current_picture;
    Owned<Picture> element = new_picture(2 * radius, 2 * radius);
    if (!element)
        return false;
    fill_all_tiles(*element, 0x40208040);
    use_nozzle(std::move(element), {.element_height = 2 * radius, .element_width = 2 * radius});
    return new_untitled_document({.width = side, .height = side});
}

// `measure(index)` returns the seconds of a variant of the current brush. Returns the most.
template <class Measure> static double slowest_variant(Measure measure)
{
    double slowest = 0;
    for (const std::string& brush : brush_library.brushes) {
        choose_brush_in_drawer(brush);
        for (int i = 0; i < int(brush_choice.variants.size()); ++i) {
            const double seconds = measure(i);
            double& best = best_seconds.try_emplace(brush + ": " + current_variant_name(), seconds).first->second;
            slowest = std::max(slowest, best = std::min(best, seconds));
        }
    }
    return slowest;
}

static double slowest_choice()
{
    return 1000 * slowest_variant([](int index) { return seconds_of([index] { switch_brush_variant(index); }); });
}

// Returns the seconds for a pixel of a circle that is painted at full pressure, undo included.
static double paint_circle()
{
    constexpr int points = 120, circle = 500, step = 25;
    const auto at = [](int i) {
        const double turn = double(i) * step / circle;
        return StrokePoint{Fixed((side / 2 + circle * std::cos(turn)) * fixed_one),
                           Fixed((side / 2 + circle * std::sin(turn)) * fixed_one), 2 * i, fixed_one};
    };
    return seconds_of([&] {
        begin_stroke(at(0));
        set_stroke_points_waiting(true);
        for (int i = 1; i <= points; ++i)
            continue_stroke(at(i));
        end_stroke();
    }) / (points * step);
}

static double paint_wide(int index)
{
    switch_brush_variant(index);
    BrushDabSettings& dab = current_brush.dab;
    const StrokeType type = current_brush.method.stroke_type;
    if (type == rake_stroke || type == multi_stroke || dab.flags & dab_is_pixel)
        return 0;
    dab.min_size = Fixed(int64_t(dab.min_size) * radius * fixed_one / dab.max_size);
    dab.max_size = radius * fixed_one;
    return build_dab_set(dab) ? paint_circle() : 1;
}

static double slowest_stroke() { return 1 / slowest_variant(paint_wide); }

static void name_slow_variants()
{
    for (const auto& [name, seconds] : best_seconds)
        if (seconds * least_speed > 1)
            std::fprintf(stderr, "Too slow: %s, %.0f px/s\n", name.c_str(), 1 / seconds);
    end_whole_program();
}

std::span<const Workload> variant_workloads()
{
    static constexpr Workload rows[] = {
        {"brush.choose.slowest", "ms", slowest_choice, open_program, end_whole_program},
        {"paint.wide.slowest", "px/s", slowest_stroke, open_program, name_slow_variants},
    };
    return rows;
}

}  // namespace canvora::bench
