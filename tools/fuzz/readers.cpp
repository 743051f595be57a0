// The entry of libFuzzer for the readers of files; see `run` beside this file.

#include "fileio/documents/open_document.h"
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

static const FileFormat* format;
static int memory_file;

// A small pool without a swap file refuses large pictures, which would only be slow.
extern "C" int LLVMFuzzerInitialize(int*, char***)
{
    register_shape_objects();
    const char* extension = std::getenv("EXTENSION");
    format = format_of_type(file_type_from_name(std::string(".") + (extension ? extension : "")));
    memory_file = memfd_create("input", 0);
    memory_budget = {60 * tile_bytes + 500'000, 0};
    swap_file_calls.reserve = [](int, off_t, off_t) { return ENOSPC; };
    alert_answer = [](int16_t, const std::string&) { return 1; };
    if (!format || memory_file < 0 || !init_tile_pool(false))
        std::abort();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* bytes, size_t size)
{
    FileRef file;
    if (ftruncate(memory_file, 0) != 0 || pwrite(memory_file, bytes, size, 0) != ssize_t(size)
        || open_file("/proc/self/fd/" + std::to_string(memory_file), false, file) != file_good)
        std::abort();
    int height, width;
    format->read_size(file, height, width);
    format->read({}, file);
    mtb_pb_close(file);
    return 0;
}
