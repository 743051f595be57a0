/*
 * Paints one S-shaped stroke with the program's real brush code into a small picture in memory and
 * returns its pixels. prepare_to_paint loads the tables, tiles and papers once; after it,
 * paint_sample_stroke can be called for any number of variants. Each call builds a fresh picture,
 * a clone source and a nozzle, so that every kind of brush has something to paint with. The brush
 * code finds them through globals such as current_picture, which are valid only during the call.
 */
#include "sample_stroke.h"

#include "brush/dabs/dab_set.h"
#include "brush/dabs/methods.h"
#include "brush/nozzles/nozzle.h"
#include "brush/paper/paper_library.h"
#include "brush/settings/variant_loading.h"
#include "brush/strokes/stroke.h"
#include "foundation/basics/random.h"
#include "foundation/files/byte_order.h"
#include "foundation/files/program_files.h"
#include "picture/compositing/compositing.h"
#include "picture/document/object_list.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/tiles/tile_pool.h"
#include "picture/tiles/tiled_buffer.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/files.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>

using namespace canvora;

static constexpr int side = 60;

bool prepare_to_paint()
{
    resource_byte_order = swap_resource_bytes;
    app_res_file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    // There is no window to show alerts in, so they are printed and answered with item 1. This is
    // set before the loading below, which may already raise one.
    alert_answer = [](int16_t, const std::string& text) {
        std::fprintf(stderr, "brush_library: %s\n", text.c_str());
        return 1;
    };
    set_random_state(1);                // the same icons every time
    init_noise_tables();
    // Stops at the first step that fails. The paper file must be open before paper_names is asked,
    // and must hold at least one paper for front().
    return app_res_file != no_res_file && load_density_tables() && init_tile_pool(false) &&
           open_paper_file(path_to_spec(program_folder() + "Canvora.PAP")) && set_current_paper(paper_names().front());
}

bool can_paint_with(const BrushVariant& variant)
{
    // brush_can_paint takes no argument and judges the current brush, so the variant is made
    // current, and stays so after the check.
    current_brush = variant;
    return dab_set_can_be_built(variant.dab) && brush_can_paint();
}

// Thin brushes are shown larger than they are and thick ones smaller, so that each has a shape.
static BrushVariant scaled_to_icon(BrushVariant variant)
{
    constexpr double thinnest = 3, thickest = 8;
    const double size = double(variant.dab.max_size) / fixed_one, wanted = std::clamp(size, thinnest, thickest);
    // Both sizes shrink or grow by the same factor, which keeps their ratio. Sizes 10 to 20 become
    // 4 to 8, and a brush of size 1 is drawn at 3. The variant is a copy, so the library keeps the
    // real sizes.
    variant.dab.min_size = Fixed(variant.dab.min_size * (wanted / size));
    variant.dab.max_size = Fixed(wanted * fixed_one);
    // The flower of the sample nozzle is 19 pixels wide; a spacing of at least 27 keeps the
    // flowers apart, and without jitter they stay on the wave.
    if (variant.method.stroke_type == nozzle_stroke) {
        variant.method.min_spacing = 27 * fixed_one;
        variant.method.jitter = 0;
    }
    return variant;
}

// A wave from the lower left to the upper right, pressed hardest in its middle.
static StrokePoint point_at(double way)
{
    constexpr double margin = 9;
    const double x = margin + way * (side - 2 * margin), wave = std::sin(way * 2 * std::numbers::pi);
    // The wave starts at (9, 46), rises to (19.5, 21) after a quarter, dips to (40.5, 39) after
    // three quarters and ends at (51, 14).
    const double y = side / 2 + 16 * (1 - 2 * way) - 17 * wave;
    const double pressure = std::min(1.0, 0.4 + 0.8 * std::sin(way * std::numbers::pi));
    const auto fixed = [](double value) { return Fixed(std::lround(value * fixed_one)); };
    return {.x = fixed(x), .y = fixed(y), .time = int32_t(way * 60), .pressure = fixed(pressure)};
}

static void fill_ground(Picture& picture, const SampleColors& colors)
{
    picture.paper_color = colors.paper;
    for (int y = 0; y < side; ++y) {
        // Stripes are 12 rows high and start with paper: rows 0 to 11 are paper, 12 to 23 ground,
        // and so on.
        const uint32_t color = colors.striped && y / 12 % 2 == 0 ? colors.paper : colors.ground;
        write_tiled_row(picture.image, y, 0, std::vector<uint32_t>(side, color));
    }
}

template <class Paint> static Owned<Picture> draw_picture(int size, Paint pixel_at)
{
    Owned<Picture> picture = new_picture(size, size);
    std::vector<uint32_t> row(size_t(size), 0);
    for (int y = 0; y < size; ++y) {
        // The function is asked at pixel centers, which keeps shapes symmetric about the middle of
        // the picture.
        for (int x = 0; x < size; ++x)
            row[size_t(x)] = pixel_at(x + 0.5, y + 0.5);
        write_tiled_row(picture->image, y, 0, row);
    }
    return picture;
}

// What cloners paint: a chessboard.
static Owned<Picture> sample_source()
{
    return draw_picture(side, [](double x, double y) { return (int(x) / 6 + int(y) / 6) % 2 ? 0xFF101010 : 0xFF909090; });
}

// What sprays paint: a flower of five petals.
static void load_sample_nozzle()
{
    constexpr int size = 19;
    const auto flower = [](double x, double y) {
        const double dx = x - size / 2.0, dy = y - size / 2.0, distance = std::hypot(dx, dy);
        // The rim runs between 4.5 and 9 pixels from the center. |cos(2.5 a)| repeats every 72
        // degrees, which makes five petals, and with the angle counted from straight up the first
        // one points upward.
        const double rim = 4.5 + 4.5 * std::abs(std::cos(2.5 * std::atan2(dx, -dy)));
        // The top byte is 0 inside the flower and 255 outside, with a soft edge one pixel wide.
        // The heart, within 2.2 pixels, is white and the petals are dark.
        return uint32_t(255 * std::clamp(distance - rim + 0.5, 0.0, 1.0)) << 24 | (distance < 2.2 ? 0xFFFFFF : 0x303030);
    };
    use_nozzle(draw_picture(size, flower), {.element_height = size, .element_width = size});
}

SampleStroke paint_sample_stroke(const BrushVariant& variant, const SampleColors& colors)
{
    const Owned<Picture> picture = new_document_picture(side, side, {});
    current_picture = picture.get();
    fill_ground(*picture, colors);
    const Owned<Picture> source = sample_source();
    clone_source_picture = source.get();
    load_sample_nozzle();
    (void)load_brush_variant(scaled_to_icon(variant));
    set_paint_color(colors.paint);
    // Wet brushes paint into a plane of their own, which a new picture is given here, before the
    // stroke begins.
    if (brush_paints_wet())
        (void)new_tiled_buffer(picture->wet.plane, side, side);
    constexpr int steps = 60;
    begin_stroke(point_at(0));
    for (int i = 1; i <= steps; ++i)
        continue_stroke(point_at(double(i) / steps));
    end_stroke();

    SampleStroke sample{side, std::vector<uint32_t>(side * side)};
    // Compositing yields what would be seen, wet paint included, rather than the bare image. It is
    // done before the stroke is left and while the picture is still current.
    composite_picture_rect(*picture, make_rect(0, 0, side, side), sample.pixels.data(), side);
    leave_stroke();
    // Both pictures are freed on return, so the globals must not go on pointing to them.
    current_picture = clone_source_picture = nullptr;
    return sample;
}
