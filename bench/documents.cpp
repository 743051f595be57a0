/*
 * Times saving and opening a large document in the native format, and compares the file's size
 * with that of the raw pixels. A prepare function paints the document and picks a path in the
 * temporary folder; the workloads that need a finished file also save it once there. The runs
 * share the document and the path, and the finish function frees the one and deletes the other.
 */
#include "bench.h"
#include "fileio/formats/file_contents.h"
#include "fileio/native/native_reader.h"
#include "fileio/native/native_writer.h"
#include "picture/document/picture.h"
#include "picture/pixels/color_math.h"
#include "picture/tiles/tile_ring.h"
#include "platform/base/memory.h"
#include "platform/files/files.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <unistd.h>
#include <vector>

// Opening and saving a document of 4000 x 3000 pixels, painted all over with soft strokes.

namespace canvora::bench {

static constexpr int height = 3000, width = 4000;
static Owned<Picture> document;
static std::string path;

// The low 8 bits are dropped because in a generator of this kind they repeat after short periods.
// From seed 1 the first answer is 1015568748 >> 8 = 3967065, which puts x at 3065 in a width of
// 4000.
static uint32_t next_random(uint32_t& seed) { return (seed = seed * 1664525 + 1013904223) >> 8; }

// Soft to the edge, as an airbrush.
static void paint_dab(std::vector<uint32_t>& pixels, int height, int width, int x, int y, int radius, uint32_t color)
{
    for (int v = std::max(y - radius, 0); v < std::min(y + radius, height); ++v) {
        for (int h = std::max(x - radius, 0); h < std::min(x + radius, width); ++h) {
            // Squared distances need no root. The weight falls from 0x6000 at the centre to
            // nothing at the rim; at half the radius a quarter is gone, which leaves 0x4800.
            const int distance = (v - y) * (v - y) + (h - x) * (h - x);
            if (distance < radius * radius) {
                uint32_t& pixel = pixels[size_t(v) * size_t(width) + size_t(h)];
                pixel = 0xFF000000 |
                        (mix_pixels(color, pixel, uint16_t(0x6000 - 0x6000LL * distance / (radius * radius))) & 0xFFFFFF);
            }
        }
    }
}

void paint_all_over(Picture& picture)
{
    const int height = picture.height, width = picture.width;
    std::vector<uint32_t> pixels(size_t(height) * width, 0xFFFFFFFF);
    // A fixed seed and a fixed order of draws give the same strokes each time, so sizes and times
    // can be compared between runs. Another draw in between would change the whole picture after
    // it.
    uint32_t seed = 1;
    for (int stroke = 0; stroke < 700; ++stroke) {
        int x = int(next_random(seed) % width), y = int(next_random(seed) % height);
        const int dx = int(next_random(seed) % 41) - 20, dy = int(next_random(seed) % 41) - 20;
        const int radius = 30 + int(next_random(seed) % 90);
        const uint32_t color = next_random(seed) & 0xFFFFFF;
        // A stroke can wander up to 59 * 20 = 1180 pixels past its start and leave the picture;
        // paint_dab clips what lies outside.
        for (int dab = 0; dab < 60; ++dab, x += dx, y += dy)
            paint_dab(pixels, height, width, x, y, radius, color);
    }
    for (int y = 0; y < height; ++y)
        write_tiled_row(picture.image, y, 0, std::span(pixels).subspan(size_t(y) * size_t(width), size_t(width)));
}

static bool paint_document()
{
    init_noise_tables();
    memory_budget = {5000 * tile_bytes + 500'000, 0};
    document = init_tile_pool(false) ? new_document_picture(height, width, {}) : nullptr;
    if (!document)
        return false;
    paint_all_over(*document);
    // The process number keeps two benchmarks running at once from writing to the same file.
    path = (std::filesystem::temp_directory_path() / ("canvora_bench." + std::to_string(getpid()) + ".rif")).string();
    return true;
}

static double save()
{
    bool saved = false;
    const double seconds = seconds_of([&] {
        std::unique_ptr<OpenFile> file;
        // Each step runs only if the one before it succeeded. Checking the written file and
        // closing it are part of the measured time.
        saved = create_typed_file(path_to_spec(path), file) == file_good
             && write_native_document(*document, *file) == SaveFailure::none && check_native_document(*file)
             && close_file_pb(std::move(file)) == file_good;
    });
    if (!saved)
        std::fputs("save.native: not saved\n", stderr);
    return seconds * 1000;
}

static double open()
{
    // Declared outside the clock, so freeing the opened document isn't measured.
    Owned<Picture> opened;
    const double seconds = seconds_of([&] {
        FileRef file;
        if (open_file(path, false, file) == file_good) {
            opened = read_native_document(path_to_spec(path), file).document;
            mtb_pb_close(file);
        }
    });
    if (!opened)
        std::fputs("open.native: not opened\n", stderr);
    return seconds * 1000;
}

static bool save_document() { return paint_document() && save() > 0; }

// Raw means 4 bytes a pixel, 48 MB here, so a file of 12 MB gives 25.
static double percent_of_raw() { return double(std::filesystem::file_size(path)) * 100 / (4.0 * height * width); }

static void free_document()
{
    document.reset();
    std::filesystem::remove(path);
    while (tiles_in_pool > 0)
        dispose_tile(*take_tile(false));
}

static constexpr Workload workloads[] = {
    {"save.native", "ms", save, paint_document, free_document},
    {"save.native_size", "%", percent_of_raw, save_document, free_document},
    {"open.native", "ms", open, save_document, free_document},
};

std::span<const Workload> document_workloads() { return workloads; }

}  // namespace canvora::bench
