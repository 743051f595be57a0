/*
 * Times two things in milliseconds: the switch from one brush variant to another, and the slower
 * of two previews. The switches need an open brush library, so a copy of the program's own is
 * opened before the runs and removed after them. The previews need no preparation.
 */
#include "bench.h"

#include "brush/dabs/dab_set.h"
#include "brush/paper/paper_patterns.h"
#include "brush/register_brush.h"
#include "brush/settings/brush_choice.h"
#include "platform/files/files.h"

#include <algorithm>
#include <filesystem>

// What it takes to choose another variant, building its dabs included.

namespace canvora::bench {

static std::filesystem::path copy;      // the library notes what was chosen

// A failed copy sets the error code instead of throwing; the library is then not opened and the
// workload counts as not measurable.
static bool open_library()
{
    register_brush();
    copy = std::filesystem::temp_directory_path() / "canvora-bench.BRS";
    std::error_code error;
    std::filesystem::copy_file(program_folder() + "Canvora.BRS", copy, std::filesystem::copy_options::overwrite_existing, error);
    return !error && open_brush_library_file(path_to_spec(copy.string()));
}

static void close_library()
{
    close_brush_library();
    std::error_code error;
    std::filesystem::remove(copy, error);
}

static double choose_variants()
{
    // Choosing the brush stays outside the clock; only the switches between its variants are added
    // up. The answer is their mean: 300 switches in 0.6 s give 2 ms.
    double seconds = 0;
    int chosen = 0;
    for (const std::string& brush : brush_library.brushes) {
        choose_brush_in_drawer(brush);
        for (int i = 0; i < int(brush_choice.variants.size()); ++i, ++chosen)
            seconds += seconds_of([i] { switch_brush_variant(i); });
    }
    return seconds * 1000 / chosen;
}

// The slower of two previews: the largest dab at the largest zoom, and the largest computed paper.
static double slowest_preview()
{
    constexpr int width = 230, height = 48, paper_side = 128;
    std::vector<uint32_t> pixels(width * height);
    const double dab = seconds_of([&] {
        render_dab_preview({.squeeze = fixed_one / 2}, 12 * 750 * fixed_one, fixed_one, pixels, width, height);
    });
    const double paper = seconds_of([] { preview_paper_pattern({.spacing = 100, .angle = 2.81}, paper_side, paper_side); });
    return 1000 * std::max(dab, paper);
}

std::span<const Workload> brush_workloads()
{
    static constexpr Workload rows[] = {{"brush.choose", "ms", choose_variants, open_library, close_library},
                                        {"preview.worst", "ms", slowest_preview}};
    return rows;
}

}  // namespace canvora::bench
