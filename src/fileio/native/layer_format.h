#pragma once
#include "platform/base/bytes.h"
#include "platform/base/geometry.h"

#include <cstdint>

// The records that native documents are made of. A document is a chain of layers, the canvas
// first and then its objects. Each has a header, sections of pixel rows, and chunks: typed
// records of settings. Offsets count from the layer's header. See docs/file-formats.md.

namespace canvora {

constexpr size_t layer_header_size = 64, chunk_header_size = 18, section_entry_size = 8;
constexpr int32_t version_with_masks = 0x21000;     // older layers have no sections from 3 on

enum LayerFlag : uint16_t {
    layer_raw_rows = 0x0001,            // neither coded nor in planes
    layer_resolution_per_cm = 0x0004,
    layer_has_wet_paint = 0x0008,
    layer_no_level_table = 0x0010,
    layer_is_current = 0x0200,          // the document's current object
    layer_floater_mask_on = 0x0400,
    layer_mask_on = 0x0800,
    layer_mask_inverted = 0x1000,
    layer_floater_mask_inverted = 0x2000,
    layer_is_shape = 0x4000,
    layer_is_plugin_floater = 0x8000,
};

enum PixelFormat : int16_t {
    pixels_gray = 0,                    // 8 bits, 0 is white
    pixels_rgb = 5, pixels_argb = 7,    // both 32 bits, stored alike
    pixels_plane = 8,                   // 8 bits of a mask
};

enum Section : int { section_image = 0, section_wet = 1, section_work = 2, section_first_mask = 3 };

// Without height and width it is a group, a shape or a plug-in floater.
struct LayerHeader {
    int32_t version = version_with_masks;
    int16_t height = 0, width = 0;
    uint16_t flags = layer_no_level_table;
    int16_t pixel_format = pixels_argb;
    int16_t levels = 256;                           // how many values a stored byte can have
    uint32_t sections[3] = {};                      // offsets; 0 = none
    uint32_t directory = 0;                         // offset of the entries of all sections
    int16_t resolution = 0;                         // whole part; in an object's layer its opacity
    uint16_t resolution_fraction = 0;
    int16_t tree_nodes = 0;                         // of the Huffman tree that follows the header
    int16_t top = 0, left = 0;                      // of objects, in the document
    Rect wet = {};
    uint32_t chunks = 0, next_layer = 0;            // offsets; 0 = none
    uint32_t feather = 0;                           // 16.16 pixels, of objects
};

LayerHeader read_layer_header(ByteReader& in);
void write_layer_header(ByteWriter& out, const LayerHeader& header);

struct ChunkHeader {
    uint32_t total_length = 0;                      // with this header and the name; 0 ends the list
    uint32_t type = 0;
    int16_t id = 0;
    uint32_t data_length = 0;
    int16_t name_length = 0;
};

ChunkHeader read_chunk_header(ByteReader& in);
void write_chunk(ByteWriter& out, uint32_t type, int16_t id, std::span<const uint8_t> data,
                 std::span<const uint8_t> name = {});

}  // namespace canvora
