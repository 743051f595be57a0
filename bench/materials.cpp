/*
 * Times fills of one shared pixel buffer, steps in the palettes and the opening of libraries. The
 * fills go through megapixels_a_second, which hands the buffer row by row to a function;
 * make_noise fills it beforehand and free_pixels drops it. The other workloads need the whole
 * program running, and two of them first write a library of 200 items that the timed part then
 * opens. Set-up inside a run is kept out of the timed call.
 */
#include "bench.h"

#include "materials/color_sets/nearest_colors.h"
#include "materials/gradations/gradation_fill.h"
#include "materials/gradations/gradation_library.h"
#include "materials/images/nozzle_library.h"
#include "materials/images/patterns.h"
#include "materials/weaves/weave_fill.h"
#include "palettes/controls/control_drawing.h"
#include "palettes/kit/palette.h"
#include "palettes/windows/palette_window.h"

// Fills of 4000 x 4000 pixels without undo, a step of a drag in the gradation editor, and the change of a library.

namespace canvora::bench {

static constexpr int16_t side = 4000;
static constexpr Rect area = {0, 0, side, side};
static std::vector<uint32_t> pixels;

// A fixed seed gives the same noise each time. The arithmetic wraps at 32 bits, and the shift
// drops the low 8 and leaves the top byte zero: the first pixel is 0x3C8859.
static bool make_noise()
{
    pixels.resize(size_t(side) * side);
    uint32_t state = 1;
    for (uint32_t& pixel : pixels)
        pixel = (state = state * 1664525 + 1013904223) >> 8;
    return true;
}

// clear() would keep the 64 MB allocated.
static void free_pixels() { pixels = std::vector<uint32_t>(); }

// 16 megapixels over the seconds taken: 0.1 s gives 160.
static double megapixels_a_second(auto fill_row)
{
    return side * 1e-6 * side / seconds_of([&] {
        for (int y = 0; y < side; ++y)
            fill_row(y, std::span(pixels).subspan(size_t(y) * side, side));
    });
}

template <GradationType type> static double fill_gradation()
{
    Gradation gradation;
    gradation.type = type;
    gradation.angle = gradation.spirality = fixed_one;
    build_gradation_ramp();
    const GradationFrame frame = setup_gradation_rect(gradation, area, {side / 2, side / 2});
    return megapixels_a_second([&](int y, std::span<uint32_t> row) { fill_gradation_row(frame, y, 0, row); });
}

static double fill_weave()
{
    Weave weave = new_weave();
    weave.fiber = FiberType::shaded;
    WeaveFill fill = begin_weave_fill(weave, area);
    return megapixels_a_second([&](int y, std::span<uint32_t> row) { weave_fill_row(fill, y, 0, row); });
}

static double posterize()
{
    // replace writes over the pixels, so without fresh noise the next run would start from the
    // picture already reduced to the set.
    make_noise();
    ColorSet set;
    for (size_t i = 0; i < 256; ++i)
        set.entries.push_back({pixels[i]});
    NearestColors nearest(set);
    return megapixels_a_second([&](int, std::span<uint32_t> row) { nearest.replace(row); });
}

static bool show_gradation_page()
{
    constexpr int gradation_page = 3;
    if (!start_whole_program())
        return false;
    switch_palette_state(*find_palette(art_materials_palette), gradation_page, true);
    return choose_library_item(gradation_library, "Sunset");
}

static double drag_point()
{
    constexpr int steps = 50;
    return 1000.0 / steps * seconds_of([] {
        for (int i = 0; i < steps; ++i) {
            // A new place at each step, from 5000 to 21905, so that there is a change to show.
            current_gradation.points[1].position = 5000 + 345 * i;
            show_gradation();
            repaint_palettes();
        }
    });
}

static FileSpec large_library() { return path_to_spec(user_data_folder() + "Large.GRD"); }

// The program has to run first: it supplies the gradation that is stored 200 times under different
// names, Gradation 0 to Gradation 199.
static bool make_large_library()
{
    if (!show_gradation_page() || !mtb_create_res_file(new_file_path(large_library())))
        return false;
    const ResFileScope scope(mtb_current_res_file());
    const ItemFile library{gradation_format, mtb_open_res_file(file_path(large_library()), true)};
    for (int i = 0; i < 200; ++i)
        store_library_item(library, "Gradation " + std::to_string(i), write_gradation(current_gradation));
    return mtb_close_res_file(library.file);
}

static double open_library()
{
    // An untimed return to the default library, as otherwise the large one would still be open
    // from the run before.
    open_default_grad_library();
    return 1000 * seconds_of([] { open_item_library(gradation_library, large_library()); });
}

static FileSpec many_patterns() { return path_to_spec(user_data_folder() + "Large.PTL"); }

static bool make_many_patterns()
{
    // Stays null when the program does not start, and then the loop writes nothing.
    const std::shared_ptr<AttrFile> file = start_whole_program() ? create_attr_file(many_patterns(), pattern_file_type) : nullptr;
    for (int i = 0; file && i < 200; ++i)
        write_floater_record(*file, *current_pattern.picture, "Pattern " + std::to_string(i));
    return file != nullptr;
}

static double open_patterns()
{
    open_default_record_library(pattern_library);
    return 1000 * seconds_of([] { open_record_library(pattern_library, many_patterns()); });
}

static double change_nozzle()
{
    // A copy, so that the loop does not walk the library's own list while items are being chosen.
    // The result is the time of one nozzle: 20 names in 0.1 s would give 5 ms.
    const std::vector<std::string> names = nozzle_library.names;
    return 1000.0 / double(names.size()) * seconds_of([&] {
        for (const std::string& name : names)
            choose_record_item(nozzle_library, name);
    });
}

std::span<const Workload> material_workloads()
{
    static constexpr Workload rows[] = {
        {"gradation.linear", "Mpx/s", fill_gradation<GradationType::linear>, make_noise, free_pixels},
        {"gradation.spiral", "Mpx/s", fill_gradation<GradationType::spiral>, make_noise, free_pixels},
        {"gradation.edit", "ms", drag_point, show_gradation_page, end_whole_program},
        {"weave.shaded", "Mpx/s", fill_weave, make_noise, free_pixels},
        {"posterize.set256", "Mpx/s", posterize, make_noise, free_pixels},
        {"library.open", "ms", open_library, make_large_library, end_whole_program},
        {"library.patterns", "ms", open_patterns, make_many_patterns, end_whole_program},
        {"nozzle.change", "ms", change_nozzle, start_whole_program, end_whole_program},
    };
    return rows;
}

}  // namespace canvora::bench
