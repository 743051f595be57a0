/*
 * Measures brush work: the dabs a second of long strokes, the delay until a single point is in the
 * window, the start of cloning, and the building of dab sets. An open function prepares a canvas,
 * alone or with the whole program, and leaves it in current_picture; the measuring function then
 * chooses a brush and drives the stroke calls itself. shade gives the speeds and time_points the
 * delays. The order of closing matters, because the stroke, the window and current_picture are
 * tied to the picture.
 */
#include "bench.h"

#include "brush/cloning/clone_mapping.h"
#include "brush/dabs/captured_dab.h"
#include "brush/dabs/dab.h"
#include "brush/settings/brush_choice.h"
#include "brush/strokes/stroke.h"
#include "floaters/transforms/transform_math.h"
#include "floaters/transforms/transformed_floater.h"
#include "palettes/rulers/grid.h"
#include "picture/document/object_list.h"
#include "picture/document/object_selection.h"
#include "picture/document/picture.h"
#include "picture/feature_hooks.h"
#include "picture/tiles/tile_ring.h"
#include "picture/undo/undo.h"
#include "picture/view/canvas_overlays.h"
#include "platform/base/memory.h"
#include "platform/windows/windows.h"
#include "shell/commands/commands.h"
#include "shell/documents/documents.h"

#include <algorithm>
#include <cmath>

// Whole dabs of the soft round brush in one long stroke, with spacing, expressions and undo.
// A dab of radius r covers about 3.1 r^2 pixels: compare with limit.copy.

namespace canvora::bench {

static constexpr int side = 4000;
static Owned<Picture> picture;

static bool make_canvas()
{
    set_undo_levels(1);                 // steps take the memory of those before
    init_noise_tables();
    picture = new_document_picture(side, side, {});
    if (!picture)
        return false;
    fill_picture_rect(*picture, whole_picture(*picture), 0xFFFFFF, true, false);
    current_picture = picture.get();
    return true;
}

// Here the program is not started, so the tile pool is made by hand, with a budget of 5,000 tiles
// and 500,000 bytes besides.
static bool open_canvas()
{
    memory_budget = {5'000 * tile_bytes + 500'000, 0};
    return init_tile_pool(false) && make_canvas();
}

static bool open_canvas_and_palettes() { return start_whole_program() && make_canvas(); }

// What refers to the picture goes first, then the picture itself, then the tiles left in the pool.
static void close_canvas()
{
    stroke = {};
    current_picture = nullptr;
    picture.reset();
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

// Starts from default settings, so that nothing of an earlier brush remains. Radius 20 gives sizes
// from 6 to 20.
static void choose_soft_round(int radius)
{
    current_brush = {};
    current_brush.dab.max_size = radius * fixed_one;
    current_brush.dab.min_size = current_brush.dab.max_size * 3 / 10;
}

// The dab set is built from the size just chosen, so building comes last. On false the callers do
// not paint.
static bool choose_brush_in_drawer(int radius)
{
    choose_soft_round(radius);
    set_paint_color(0x204060);
    return build_dab_set(current_brush.dab);
}

// Shades an area to and fro, each line a radius below the last one.
static double shade(int radius)
{
    constexpr int extent = 1200;
    // Static, because the callback has no capture. It outlives the run, so it is set to 0 each
    // time.
    static int dabs;
    dabs = 0;
    stroke.painted = [](const Rect&, int) { ++dabs; };
    const double seconds = seconds_of([&] {
        begin_stroke_target();
        prepare_stroke_undo();
        StrokePoint point{1000 * fixed_one, 1000 * fixed_one, 0, fixed_one, 0, 0};
        stroke_first_point(point);
        // Each line has 60 points. Radius 20 gives 60 lines, radius 150 gives 8.
        for (int line = 0; line * radius < extent; ++line) {
            for (int i = 1; i <= extent / 20; ++i) {
                // Even lines go right and odd lines go left, 60 steps of 20 pixels, so x stays
                // between 1000 and 2200. y sinks by a sixtieth of the radius at each step, which
                // makes one radius a line.
                point.x += (line % 2 ? -20 : 20) * fixed_one;
                point.y += radius * fixed_one / (extent / 20);
                point.time += 3;
                stroke_to_point(point);
            }
        }
    });
    // Dabs are counted as they are painted, since the spacing of the brush, and not the number of
    // points, decides how many there are.
    return dabs / seconds;
}

template <int radius, int method = cover_soft_method> static double paint_stroke()
{
    if (!choose_brush_in_drawer(radius))
        return 0;
    // Set after the brush is chosen, because choosing puts the method back to its default.
    current_brush.method.method = method;
    return shade(radius);
}

// From another part of the same picture.
template <CloneType type> static double clone_stroke()
{
    clone_source_picture = picture.get();
    // Comes before the loop, which reads the number of pairs from clone_state. The two lists below
    // serve up to four pairs.
    use_clone_type(type);
    constexpr Point source[] = {{2500, 2400}, {2700, 3600}, {3900, 3500}, {3600, 2300}};
    constexpr Point destination[] = {{900, 1100}, {900, 2100}, {2300, 2400}, {2300, 800}};
    for (int i = 0; i < clone_state.point_count; ++i) {
        add_clone_source_point(source[i]);
        add_clone_dest_point(destination[i]);
    }
    const double speed = paint_stroke<20, clone_soft_method>();
    // Set back, so that the next run adds its points anew and no pointer to the picture is left
    // when it is closed.
    use_clone_type(clone_normal);
    clone_source_picture = nullptr;
    return speed;
}

static bool take_variant(const char* brush, const char* variant)
{
    return select_brush_variant_by_names({brush_library.file, brush, variant}, false);
}

// The first document gets a pattern and becomes the clone source. The second, of the same size, is
// then the current one, on which the command works.
static bool open_documents()
{
    if (!start_whole_program() || !new_untitled_document({.width = 2000, .height = 1500}))
        return false;
    std::vector<uint32_t> row(2000);
    for (int y = 0; y < 1500; ++y) {
        // Gray waves between 28 and 228, with the same value in the three low bytes: at x = 0 and
        // y = 0 the sine is 0, which gives 0xFF808080.
        for (int x = 0; x < 2000; ++x)
            row[size_t(x)] = 0xFF000000 | uint32_t(128 + 100 * std::sin(x / 90.0 + 2 * std::sin(y / 130.0))) * 0x010101;
        write_tiled_row(current_picture->image, y, 0, row);
    }
    clone_source_picture = current_picture;
    return new_untitled_document({.width = 2000, .height = 1500});
}

static bool open_program()
{
    if (!start_whole_program())
        return false;
    set_undo_levels(1);                 // as on the plain canvas, with which it is compared
    return new_untitled_document({.width = 2400, .height = 2400});
}

// Over a source with six floaters that are still being turned.
static bool open_turned_source()
{
    if (!start_whole_program() || !new_untitled_document({.width = 2600, .height = 1800}))
        return false;
    for (int i = 0; i < 6; ++i) {
        Picture* floater = new_image_floater(*current_picture, 100, 100, 1600, 2400);
        if (!floater)
            return false;
        fill_all_tiles(*floater, 0x00406080);
        // The new floater has to be the target before the free transform is started.
        target_object(*current_picture, floater);
        TransformSettings settings = transform_settings_of(*floater);
        // The six floaters get 5 to 10 degrees, one more each time. The transform is started and
        // updated here but not finished, which is the state to be measured.
        compose_transform({.rotation = Fixed((5 + i) * radians_per_degree * fixed_one)}, settings.transform);
        if (!start_free_transform() || !update_transformed_floater(*current_picture->current_cruiser, settings, rotate_drag_step))
            return false;
    }
    // Taken now, because the next new document becomes the current picture.
    Picture& source = *current_picture;
    if (!new_untitled_document({.width = 2600, .height = 1800}))
        return false;
    clone_source_picture = &source;
    return choose_brush_in_drawer(20);
}

static bool open_turned_source_to_turn()
{
    if (!open_turned_source())
        return false;
    use_clone_type(clone_turn);
    // The destinations share 100 as their first coordinate, while the sources have 100 and 200, so
    // the mapping has to turn the picture.
    for (const Point point : {Point{100, 100}, Point{200, 900}}) {
        add_clone_source_point(point);
        add_clone_dest_point({100, point.h});
    }
    return true;
}

// From the touch of the pen to the first dab.
static double begin_clone_of_floaters()
{
    current_brush.method.method = clone_soft_method;
    const StrokePoint point{1000 * fixed_one, 1000 * fixed_one, 0, fixed_one};
    // Only the beginning is timed; end_stroke then lets the next run begin a stroke of its own.
    const double seconds = seconds_of([&] { begin_stroke(point); });
    end_stroke();
    return 1000 * seconds;
}

// 150 sets the distance between the lines, not the size of the brush, which comes from the
// variant. The result is 0 if the variant cannot be chosen.
static double rake_stroke_speed() { return take_variant("Oils", "Bristle Brush") ? shade(150) : 0; }

static double swirlen_seconds()
{
    return take_variant("Cloners", "Short Strokes") ? seconds_of([] { run_command_by_name("Auto Swirlen"); }) : 0;
}

// open makes the canvas, plain or among the palettes, and the window is shown in the same way for
// both, so that their times can be compared.
template <bool (*open)() = open_canvas> static bool open_window()
{
    if (!open())
        return false;
    show_document(*picture, 0, 0);
    return true;
}

static bool open_window_with_guides()
{
    if (!open_window())
        return false;
    show_rulers_and_guides(*picture, 20);
    canvas_grid_shown = true;
    ruler_hooks.draw_grid = draw_layout_grid;
    return true;
}

static void close_window()
{
    // The window is found through the picture, so it has to be closed before close_canvas frees
    // the picture.
    canvas_grid_shown = false;
    mtb_close_window(picture->window);
    close_canvas();
}

// From a point of a large brush in a quick hand, 1,800 pixels a second, until it is drawn in the
// window. Returns the milliseconds of a thousand points, sorted.
static std::vector<double> time_points()
{
    // Returned as zeros if the brush cannot be built, so that the callers can still take an
    // element.
    std::vector<double> times(1000);
    if (!choose_brush_in_drawer(50))
        return times;
    // A circle of radius 300 around (2000, 2000). A step of 0.1 radian is 30 pixels, so 1,800
    // pixels a second make 60 points a second, and the time goes up by one for each.
    const auto at = [](int i) {
        const double turn = i * 0.1;
        return StrokePoint{Fixed((2000 + 300 * std::cos(turn)) * fixed_one),
                           Fixed((2000 + 300 * std::sin(turn)) * fixed_one), i, fixed_one};
    };
    begin_stroke(at(0));
    for (int i = 1; i <= 1000; ++i) {
        // The timed call both paints the point and brings it to the window. The first point,
        // at(0), is left out.
        times[size_t(i - 1)] = 1000 * seconds_of([&] {
            continue_stroke(at(i));
            flush_stroke_damage();
        });
    }
    end_stroke();
    // Once sorted, the last is the slowest and number 500 the median.
    std::ranges::sort(times);
    return times;
}

static double slowest_point() { return time_points().back(); }

// The slowest point mostly shows what else the machine did, so small differences are seen only here.
static double median_point() { return time_points()[500]; }

static double build_set()
{
    // Only chooses the brush, because building its dabs is what is timed.
    choose_soft_round(50);
    return 1e3 * seconds_of([] { (void)build_dab_set(current_brush.dab); });
}

// A tip that was captured large, and is painted small at many angles.
static double build_captured_set()
{
    // A uniform tip of 4 million bytes, made before the timed call and dropped after it. The
    // angles below span 12 steps: a range of 3 in quarters.
    captured_dab = {2000, 2000, std::vector<uint8_t>(2000 * 2000, 200)};
    const BrushDabSettings settings = {.flags = dab_is_captured, .min_size = 14 * fixed_one, .max_size = 30 * fixed_one,
                                       .angle_range = 3 * fixed_one, .angle_step = fixed_one / 4};
    const double seconds = seconds_of([&] { (void)build_dab_set(settings); });
    captured_dab = {};
    return 1e3 * seconds;
}

std::span<const Workload> paint_workloads()
{
    // The two brush.build rows have no prepare or finish, which measure then skips.
    static constexpr Workload rows[] = {
        {"paint.r5", "dabs/s", paint_stroke<5>, open_canvas, close_canvas},
        {"paint.r20", "dabs/s", paint_stroke<20>, open_canvas, close_canvas},
        {"paint.r20.palettes", "dabs/s", paint_stroke<20>, open_canvas_and_palettes, end_whole_program},
        {"paint.r100", "dabs/s", paint_stroke<100>, open_canvas, close_canvas},
        {"paint.smear.r20", "dabs/s", paint_stroke<20, 17>, open_canvas, close_canvas},
        {"paint.clone.r20", "dabs/s", clone_stroke<clone_offset>, open_canvas, close_canvas},
        {"paint.clone.turned.r20", "dabs/s", clone_stroke<clone_turn>, open_canvas, close_canvas},
        {"paint.clone.perspective.r20", "dabs/s", clone_stroke<clone_perspective>, open_canvas, close_canvas},
        {"paint.clone.floaters", "ms", begin_clone_of_floaters, open_turned_source, end_whole_program},
        {"paint.clone.turned.floaters", "ms", begin_clone_of_floaters, open_turned_source_to_turn, end_whole_program},
        {"paint.rake", "dabs/s", rake_stroke_speed, open_program, end_whole_program},
        {"auto.swirlen", "s", swirlen_seconds, open_documents, end_whole_program},
        {"paint.latency", "ms", slowest_point, open_window, close_window},
        {"paint.latency.guides", "ms", slowest_point, open_window_with_guides, close_window},
        {"paint.latency.palettes", "ms", slowest_point, open_window<open_canvas_and_palettes>, end_whole_program},
        {"paint.median", "ms", median_point, open_window, close_window},
        {"paint.median.guides", "ms", median_point, open_window_with_guides, close_window},
        {"paint.median.palettes", "ms", median_point, open_window<open_canvas_and_palettes>, end_whole_program},
        {"brush.build", "ms", build_set},
        {"brush.build.captured", "ms", build_captured_set},
    };
    return rows;
}

}  // namespace canvora::bench
