/*
 * Times the reading of large pictures in several formats and the opening of the thumbnail browser
 * on a folder of 1000 files. prepare_sample settles the path, in the folder from --files or in a
 * scratch folder where convert writes the picture, and read_sample opens that path in each run.
 * prepare_folder does the same service for open_browser, with the whole program running. scratch
 * and path carry the state from prepare to run and finish.
 */
#include "bench.h"
#include "fileio/documents/open_document.h"
#include "fileio/documents/thumbnail_browser.h"
#include "picture/document/picture.h"
#include "platform/base/memory.h"
#include "platform/dialogs/dialogs.h"

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

// Reading pictures of 4000 x 4000 pixels that other programs wrote, and opening the browser.
// Without --files ImageMagick writes them, from a grainy enlargement of a small photograph.

namespace canvora::bench {

// prepare_sample picks a row by its number, so the order here has to match the numbers in
// workloads. A folder given with --files must hold files of these names.
static constexpr struct { const char *name, *options; } samples[] = {
    {"bmp.bmp", "-define bmp:format=bmp3"},
    {"tiff-packbits.tif", "-compress rle"},
    {"tga.tga", "-compress rle"},
    {"psd.psd", "-compress rle"},
    {"jpeg.jpg", "-quality 90"},
    {"pcx.pcx", ""},
    {"gif.gif", "-ordered-dither o8x8,6"},
    {"tiff-lzw.tif", "-compress lzw -define tiff:rows-per-strip=16"},
};

static std::string scratch, path;

static void make_scratch_folder()
{
    // The process id keeps the folders of different workloads apart.
    scratch = (std::filesystem::temp_directory_path() / ("canvora_bench." + std::to_string(getpid()))).string() + '/';
    std::filesystem::create_directories(scratch);
}

static void remove_scratch_folder() { std::filesystem::remove_all(scratch); }

template <int index>
static bool prepare_sample()
{
    make_scratch_folder();
    // With --files the samples lie outside scratch, so remove_scratch_folder leaves them alone.
    path = (files.empty() ? scratch : files + '/') + samples[index].name;
    // Passed through the environment, so that the shell does not take spaces or quotes in the path
    // apart.
    setenv("SAMPLE", path.c_str(), true);
    const std::string grainy = "convert rose: -resize 500x500! -seed 1 -attenuate 0.3 +noise Gaussian -resize 1000x1000 -depth 8 "
                               "-write mpr:tile +delete -size 4000x4000 tile:mpr:tile -alpha off -depth 8 ";
    const bool exists = !files.empty() || std::system((grainy + samples[index].options + " \"$SAMPLE\"").c_str()) == 0;
    memory_budget = {5000 * tile_bytes + 500'000, 0};
    // One untimed reading shows whether the file can be opened at all.
    if (exists && init_tile_pool(false) && open_document_by_type(path_to_spec(path)))
        return true;
    std::fprintf(stderr, "%s could not be made or read\n", path.c_str());
    remove_scratch_folder();
    return false;
}

static double read_sample()
{
    Owned<Picture> picture;
    const double seconds = seconds_of([&] { picture = open_document_by_type(path_to_spec(path)); });
    // 4000 x 4000 pixels count as 64 MB, whatever the size of the file: half a second gives 128.
    return picture ? 4e-6 * picture->height * picture->width / seconds : 0;      // 4 bytes a pixel, as they are kept
}

static bool prepare_folder()
{
    make_scratch_folder();
    // The length is given because the text contains zero bytes, and would otherwise end at the
    // first.
    const std::string header = std::string("GIF89a\0\0\0\0\0\0\0,\0\0\0\0\x40\1\x40\1\0", 23);
    for (int i = 0; i < 1000; ++i)
        std::ofstream(scratch + "picture " + std::to_string(i) + ".gif") << header;
    return start_whole_program();
}

// Until the dialog is on the screen.
static double open_browser()
{
    // Static, so that the handler can reach it without a capture.
    static std::chrono::steady_clock::time_point drawn;
    other_events = [](Event& event, Dialog* dialog) {
        if (event.kind != activate_event || event.window != dialog)
            return;
        mtb_draw_dialog(dialog);
        present_screen();
        drawn = std::chrono::steady_clock::now();
        // Closes the browser, which otherwise would wait for a user. The time is taken before, so
        // closing is not measured.
        mtb_post_event(key_down, char_escape);
    };
    FileSpec folder = path_to_spec(scratch);
    const auto start = std::chrono::steady_clock::now();
    browse_thumbnails(folder, false);
    return std::chrono::duration<double, std::milli>(drawn - start).count();
}

static void finish_folder()
{
    remove_scratch_folder();
    end_whole_program();
}

static constexpr Workload workloads[] = {
    {"read.bmp",           "MB/s", read_sample, prepare_sample<0>, remove_scratch_folder},
    {"read.tiff-packbits", "MB/s", read_sample, prepare_sample<1>, remove_scratch_folder},
    {"read.tga",           "MB/s", read_sample, prepare_sample<2>, remove_scratch_folder},
    {"read.psd",           "MB/s", read_sample, prepare_sample<3>, remove_scratch_folder},
    {"read.jpeg",          "MB/s", read_sample, prepare_sample<4>, remove_scratch_folder},
    {"read.pcx",           "MB/s", read_sample, prepare_sample<5>, remove_scratch_folder},
    {"read.gif",           "MB/s", read_sample, prepare_sample<6>, remove_scratch_folder},
    {"read.tiff-lzw",      "MB/s", read_sample, prepare_sample<7>, remove_scratch_folder},
    {"browser.open",       "ms",   open_browser, prepare_folder, finish_folder},
};

std::span<const Workload> other_format_workloads() { return workloads; }

}  // namespace canvora::bench
