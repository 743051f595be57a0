#pragma once
#include "fileio/native/layer_format.h"
#include "foundation/dialogs/messages.h"
#include "foundation/files/open_file.h"

#include <cstdint>
#include <span>
#include <vector>

// Writes a native document, one layer after the other.

namespace canvora {

struct TiledBuffer;

// Why a document could not be written: the message for the user.
enum class SaveFailure : int16_t {
    none = 0,
    cancelled = -1,             // no message
    unreadable_pixels = 651,    // the document's own tiles can't be loaded
    too_large = 652,
    disk_full = 653,
    disk_error = 654,
    unknown_object = 655,
    bad_result = 656,           // what was written can't be read
    not_writable = 657,
};

struct LayerSection {
    int number = section_image;
    const TiledBuffer* plane = nullptr;
    Rect area;                              // what of the plane is written
    uint32_t kept_bits = 0xFFFFFFFF;        // of each pixel; the others become 0
};

// Asked after each row, with what is done of 0xFFFF. True gives the file up.
using StopWriting = bool (*)(int progress);

struct LayerWriter {
    OpenFile* file = nullptr;
    std::vector<uint8_t> buffer;            // not written yet; ends at `position`
    int64_t position = 0;
    int64_t last_layer = -1;                // where it begins; -1: none yet
    int64_t rows_written = 0, rows_in_all = 1;      // for the progress dialog
    StopWriting stop = update_progress;
};

// Appends a layer. What the header says of sections, tree and offsets is filled in. The
// list of chunks is closed here. `record`, which a shape has, follows the header.
[[nodiscard]] SaveFailure write_layer(LayerWriter& out, LayerHeader header, std::span<const LayerSection> sections,
                                      std::span<const uint8_t> chunks, std::span<const uint8_t> record = {});
[[nodiscard]] SaveFailure flush_layers(LayerWriter& out);

}  // namespace canvora
