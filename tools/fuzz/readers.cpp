// The entry of libFuzzer for the readers of files; see `run` beside this file.

#include "fileio/documents/open_document.h"
#include "fileio/formats/file_contents.h"
#include "fileio/movies/frame_file.h"
#include "picture/document/picture.h"
#include "picture/tiles/swap_file.h"
#include "platform/base/memory.h"
#include "platform/dialogs/dialogs.h"
#include "shapes/paths/shape_changes.h"

#include <cerrno>
#include <cstdlib>
#include <sys/mman.h>
#include <unistd.h>

using namespace canvora;

static const FileFormat* format;        // null: the file of a movie
static int memory_file;

// Lets code that opens files by path reach the memory file, so no input touches the disk.
static std::string input_path() { return "/proc/self/fd/" + std::to_string(memory_file); }

// A small pool without a swap file refuses large pictures, which would only be slow.
extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    register_shape_objects();
    const char* extension = std::getenv("EXTENSION");
    // Without EXTENSION the name is a lone dot. A type that has no format and isn't a movie aborts
    // below, before any input is tried.
    const uint32_t type = file_type_from_name(std::string(".") + (extension ? extension : ""));
    format = format_of_type(type);
    memory_file = memfd_create("input", 0);
    memory_budget = {60 * tile_bytes + 500'000, 0};
    swap_file_calls.reserve = [](int, off_t, off_t) { return ENOSPC; };
    alert_answer = [](int16_t, const std::string&) { return 1; };
    if ((!format && type != frame_stack_type) || memory_file < 0 || !init_tile_pool(false))
        std::abort();
    return 0;
}

// A movie is also written to, in whatever form its header asks for.
static void try_movie(FileRef input)
{
    FrameFile movie;
    const std::optional<FrameStackHeader> header = read_frame_stack_info(input);
    // A header that can't be read, or a picture too large for the pool, is a proper refusal and no
    // finding.
    Owned<Picture> picture = header ? new_picture(header->height, header->width) : nullptr;
    if (!picture)
        return;
    if (!open_frame_file(movie, path_to_spec(input_path()), true))
        std::abort();
    std::vector<uint32_t> row(size_t(header->width));
    // At most the last three frames are tried, which bounds the time for each input: of 10 frames
    // 7, 8 and 9, of 2 frames both.
    for (int index = std::max(header->frames - 3, 0); index < header->frames; ++index) {
        // Once the header was accepted, its frames must load, give their last row and be stored
        // again. Aborting is how libFuzzer learns of a failure.
        if (!load_frame(movie, index, *picture) || !read_frame_row(movie, index, header->height - 1, row)
            || !store_frame(movie, index, *picture))
            std::abort();
    }
    // Storing at the index just past the end appends a frame. That may fail, but if it succeeds
    // the header must count one more, 4 becoming 5. `input` sees the change because both are open
    // on the same memory file.
    if (store_frame(movie, header->frames, *picture) && read_frame_stack_info(input).value().frames != header->frames + 1)
        std::abort();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    FileRef file;
    // Emptied first, or a shorter input would keep the tail of the one before.
    if (ftruncate(memory_file, 0) != 0 || pwrite(memory_file, bytes, size, 0) != ssize_t(size)
        || open_file(input_path(), false, file) != file_good)
        std::abort();
    // The results are ignored, since refusing a damaged file is a right answer; only crashes and
    // aborts count.
    if (format) {
        format->read_info(file);
        format->read({}, file);
    } else {
        try_movie(file);
    }
    // One process runs a great many inputs, and would run out of open files without this.
    mtb_pb_close(file);
    return 0;
}
