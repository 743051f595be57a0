#pragma once
#include <chrono>
#include <span>
#include <string>

// A workload is a row in a table of the file that measures it; main.cpp lists the tables.
// Each prints a line `name value unit`: the median of several short runs on one thread.
// Memory that was freed is kept and reused, so no run pays for fresh pages.

namespace canvora {
struct Picture;
}

namespace canvora::bench {

struct Workload {
    const char* name;                   // "limit.copy": all with the same beginning run together
    const char* unit;                   // "Mpx/s", "ms"
    double (*run)();                    // one short run of 10 to 100 ms; answers in that unit
    bool (*prepare)() = nullptr;        // once before the runs. False: can't be measured here, said why
    void (*finish)() = nullptr;
};

template <class Work> double seconds_of(Work&& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// In a window of 1600 x 1000 without a display. Close the picture's window afterwards.
void show_document(Picture& picture, int zoom_index, int degrees);
void paint_all_over(Picture& picture);                          // with soft strokes
void show_rulers_and_guides(Picture& picture, int count);       // the guides lie around its middle

// The program as the user starts it, with its palettes, in a data folder of its own.
bool start_whole_program();
void end_whole_program();

extern std::string files;               // folder of sample files given with --files; may be empty

// The tables.
std::span<const Workload> limit_workloads();
std::span<const Workload> blend_workloads();
std::span<const Workload> screen_workloads();
std::span<const Workload> file_workloads();
std::span<const Workload> document_workloads();
std::span<const Workload> checkpoint_workloads();
std::span<const Workload> other_format_workloads();
std::span<const Workload> movie_workloads();
std::span<const Workload> tile_workloads();
std::span<const Workload> canvas_workloads();
std::span<const Workload> undo_workloads();
std::span<const Workload> mask_workloads();
std::span<const Workload> paint_workloads();
std::span<const Workload> brush_workloads();
std::span<const Workload> variant_workloads();
std::span<const Workload> wet_workloads();
std::span<const Workload> palette_workloads();
std::span<const Workload> drawer_workloads();
std::span<const Workload> selection_workloads();
std::span<const Workload> fill_workloads();
std::span<const Workload> shape_workloads();
std::span<const Workload> material_workloads();
std::span<const Workload> transform_workloads();
std::span<const Workload> command_workloads();
std::span<const Workload> token_workloads();
std::span<const Workload> script_list_workloads();
std::span<const Workload> effect_workloads();

}  // namespace canvora::bench
