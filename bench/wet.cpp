#include "bench.h"

#include "brush/dabs/dab.h"
#include "brush/dabs/methods.h"
#include "brush/paper/paper_library.h"
#include "brush/paper/wet_layer.h"
#include "foundation/files/program_files.h"
#include "picture/document/picture.h"
#include "picture/tiles/tile_ring.h"
#include "platform/base/memory.h"
#include "platform/files/files.h"

#include <vector>

// One pass of watercolor spreading on rough paper: compare with limit.copy.

namespace canvora::bench {

static constexpr int side = 2000;
static Owned<Picture> picture;
static std::vector<uint32_t> paint;     // as it was laid

static bool load_densities()
{
    const ResFile file = mtb_open_res_file(program_folder() + "Canvora.rsr", false);
    const bool loaded = load_density_tables();
    mtb_close_res_file(file);
    return loaded;
}

static bool load_paper_grain()
{
    return open_paper_file(path_to_spec(program_folder() + "Canvora.PAP")) && set_current_paper("Cold Press");
}

static bool choose_watercolor()
{
    current_brush = {.dab = {.min_size = 40 * fixed_one, .max_size = 40 * fixed_one, .tip_profile = 5},
                     .method = {.method = wet_paint_method, .opacity = fixed_one / 8, .grain = fixed_one * 3 / 10,
                                .wet_diffusion = 1}};
    set_paint_color(0x204060);
    set_brush_method_procs();
    return build_dab_set(current_brush.dab);
}

static bool paint_wash()
{
    memory_budget = {2'000 * tile_bytes + 500'000, 0};
    if (!load_densities() || !init_tile_pool(false) || !choose_watercolor() || !load_paper_grain())
        return false;
    picture = new_document_picture(side, side, {});
    if (!picture || !new_tiled_buffer(picture->wet.plane, side, side))
        return false;
    stroke.target = picture.get();
    for (int y = 0; y < side + 40; y += 40)
        for (int x = 0; x < side + 40; x += 8)
            paint_dab({{x * fixed_one, y * fixed_one, 0, fixed_one, 0, 0}});
    paint.resize(size_t(side) * side);
    for (int y = 0; y < side; ++y)
        read_tiled_row(picture->wet.plane, y, 0, {&paint[size_t(y) * side], side});
    return true;
}

static void clean_up()
{
    stroke = {};
    paint = {};
    picture.reset();
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

static double diffuse()
{
    for (int y = 0; y < side; ++y)
        write_tiled_row(picture->wet.plane, y, 0, {&paint[size_t(y) * side], side});
    const double seconds = seconds_of([] { diffuse_wet_area(*picture, whole_picture(*picture), 1, nullptr); });
    return side * side / seconds / 1e6;
}

std::span<const Workload> wet_workloads()
{
    static constexpr Workload rows[] = {{"wet.diffuse", "Mpx/s", diffuse, paint_wash, clean_up}};
    return rows;
}

}  // namespace canvora::bench
