#pragma once
#include "fileio/native/layer_format.h"
#include "fileio/native/row_coding.h"
#include "foundation/files/buffered_reader.h"
#include "picture/document/picture.h"

#include <cstdint>
#include <span>
#include <vector>

// Reads one layer of a native document after the other. Whatever a damaged file says, nothing
// outside it is read and nothing outside the buffers written.

namespace canvora {

struct LayerReader {
    BufferedReader* file = nullptr;
    int64_t base = 0;                   // position of the layer's header
    LayerHeader header;
    float resolution = 72;              // pixels per inch
    int rows = 0, width = 0;            // of the current section
    int16_t pixel_format = 0;
    int rows_read = 0;
    int longest_block = 0;              // bytes that a coded row may take

    HuffmanDecoder decoder;
    std::vector<uint8_t> levels;        // maps stored bytes to 256 levels; empty if they need no mapping
    std::vector<uint8_t> block, row, former;
};

// Opens the layer at `base`, with its image as the current section. False when it is damaged.
[[nodiscard]] bool open_layer_header(LayerReader& layer, BufferedReader& file, int64_t base);

inline bool has_pixels(const LayerHeader& header)
{
    return !(header.flags & layer_is_shape) && (header.height != 0 || header.width != 0);
}

bool has_section(LayerReader& layer, int section);
// Goes to a section's first row. The wet layer has the size of its rectangle. False when the section
// is missing, or can't be what it is said to be.
[[nodiscard]] bool seek_layer_section(LayerReader& layer, int section);

// The next row, as long as the section is wide. False when it can't be read or decoded.
[[nodiscard]] bool read_layer_row(LayerReader& layer, std::span<uint32_t> pixels);
[[nodiscard]] bool read_mask_row(LayerReader& layer, std::span<uint8_t> bytes);
[[nodiscard]] bool check_rows(LayerReader& layer);      // returns whether all remaining rows can be read

Owned<Cruiser> read_shape_layer(LayerReader& layer);    // null when the shape is damaged

// All chunks of a layer, in their order. Returns false when the list is damaged; `out` then
// holds the chunks before the damage.
[[nodiscard]] bool read_chunks(LayerReader& layer, std::vector<StoredChunk>& out);

}  // namespace canvora
