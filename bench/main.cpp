/*
 * Measures workloads one after another and prints a line for each that succeeds: name, median and
 * unit. main reads the arguments, then walks the tables in order; is_wanted picks by name,
 * measure_apart forks a child, and measure prepares, runs and finishes the workload there.
 * Settings made in main before the loop reach the children because fork copies them.
 */
#include "bench.h"

#include "foundation/files/byte_order.h"
#include "picture/pixels/color_math.h"
#include "platform/dialogs/dialogs.h"
#include "platform/files/resources.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <malloc.h>
#include <sys/wait.h>
#include <unistd.h>
#include <vector>

using namespace canvora::bench;

std::string canvora::bench::files;

static constexpr std::span<const Workload> (*tables[])() = {
    limit_workloads,
    blend_workloads,
    screen_workloads,
    file_workloads,
    document_workloads,
    checkpoint_workloads,
    other_format_workloads,
    movie_workloads,
    tile_workloads,
    canvas_workloads,
    undo_workloads,
    mask_workloads,
    paint_workloads,
    brush_workloads,
    variant_workloads,
    wet_workloads,
    palette_workloads,
    drawer_workloads,
    selection_workloads,
    fill_workloads,
    shape_workloads,
    material_workloads,
    transform_workloads,
    command_workloads,
    token_workloads,
    script_list_workloads,
    effect_workloads,
};

// An empty list takes everything. A beginning takes longer names too: paint.r20 runs both
// paint.r20 and paint.r20.palettes.
static bool is_wanted(const char* name, const std::vector<std::string>& beginnings)
{
    return beginnings.empty() || std::any_of(beginnings.begin(), beginnings.end(), [&](const std::string& beginning) {
               return std::strncmp(name, beginning.c_str(), beginning.size()) == 0;
           });
}

// When prepare fails, finish is not called, so prepare has to clear up after itself.
static bool measure(const Workload& workload)
{
    if (workload.prepare && !workload.prepare())
        return false;
    workload.run();                     // fills caches and takes the memory
    double results[7];
    for (double& result : results)
        result = workload.run();
    if (workload.finish)
        workload.finish();
    // The median of seven: three results are no greater and three no less, so one disturbed run
    // hardly matters.
    std::nth_element(results, results + 3, results + 7);
    std::printf("%s %.4g %s\n", workload.name, results[3], workload.unit);
    // The child leaves by _exit, which does not flush stdio: into a pipe or a file the line would
    // be lost.
    std::fflush(stdout);
    return true;
}

// Nobody is there to answer.
static int print_alert(int16_t, const std::string& text)
{
    std::fprintf(stderr, "%s\n", text.c_str());
    return 1;
}

// In a process of its own: what one workload registers, opens or allocates is not there for the next.
static bool measure_apart(const Workload& workload)
{
    const pid_t child = fork();
    if (child == 0)
        _exit(measure(workload) ? 0 : 1);
    // A crash gives a nonzero status as well, and counts as a failure without stopping the other
    // workloads.
    int status = 1;
    return child > 0 && waitpid(child, &status, 0) == child && status == 0;
}

// canvora_bench [--files FOLDER] [NAME ...]
int main(int count, char** arguments)
{
    // Freed memory stays in the process, so the timed runs reuse what the first run took instead
    // of asking the system again.
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_TRIM_THRESHOLD, -1);
    canvora::alert_answer = print_alert;
    canvora::resource_byte_order = canvora::swap_resource_bytes;
    canvora::fast_blending = true;      // as the preferences have it
    std::vector<std::string> wanted;
    for (int i = 1; i < count; ++i) {
        if (std::strcmp(arguments[i], "--files") == 0 && i + 1 < count)
            files = arguments[++i];
        else
            wanted.push_back(arguments[i]);
    }
    int run = 0, failed = 0;
    for (const auto table : tables) {
        for (const Workload& workload : table()) {
            if (is_wanted(workload.name, wanted))
                ++(measure_apart(workload) ? run : failed);
        }
    }
    if (run + failed == 0)
        std::fputs("No workload has that name.\n", stderr);
    return run == 0 || failed > 0;
}
