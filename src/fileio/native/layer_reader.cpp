/*
 * Reads one layer of a document: its header, the pixel rows of its sections, its shape record and
 * its chunks. open_layer_header comes first and sets the base that offsets count from;
 * seek_layer_section then prepares one section, and the row functions step through it from the
 * top. They share one file position, so after a look for a mask section, a shape or chunks,
 * seek_layer_section has to be called again before more rows are read.
 */
#include "fileio/native/layer_reader.h"

#include "foundation/basics/fixed_math.h"
#include "shapes/paths/shape_stream.h"
#include <algorithm>
#include <cmath>

namespace canvora {

constexpr size_t readable_behind = 8;           // as decode_block needs

static int bytes_per_pixel(int16_t pixel_format)
{
    return pixel_format == pixels_rgb || pixel_format == pixels_argb ? 4 : 1;
}

static bool is_raw(const LayerReader& layer) { return layer.header.flags & layer_raw_rows; }

static bool read_exactly(LayerReader& layer, std::span<uint8_t> out)
{
    return out.empty() || read_buffered(*layer.file, out) == ReadResult::good;
}

static float stored_resolution(const LayerHeader& header)
{
    // The test for 0 comes before the one for the unit, so a resolution of 0 gives 72 per inch
    // whatever the flag says.
    const double stored = header.resolution + fixed_to_real(header.resolution_fraction);
    if (stored == 0)
        return 72;
    if (!(header.flags & layer_resolution_per_cm))
        return float(stored);
    return float(std::round(stored * 2.54 * 10000) / 10000);    // 72 per inch comes back as 72
}

// Gray is stored as its opposite.
static std::vector<uint8_t> make_level_map(const LayerHeader& header, int16_t pixel_format)
{
    const bool gray = pixel_format == pixels_gray;
    // An empty map tells read_bytes_of_row to leave the bytes as they are.
    if (!gray && header.levels == 256)
        return {};
    std::vector<uint8_t> map(256);
    const int highest = header.levels - 1;
    // With 16 levels, 5 becomes 5 * 255 / 15 = 85, or 170 in gray. Values above the highest level
    // count as the highest. The division needs at least 2 levels, which open_layer_header checks.
    for (int value = 0; value < 256; ++value) {
        const int level = std::min(value, highest);
        map[value] = uint8_t((gray ? highest - level : level) * 255 / highest);
    }
    return map;
}

static bool load_huffman_tree(LayerReader& layer)
{
    const int count = layer.header.tree_nodes;
    if (count < 1 || count > max_huffman_nodes)
        return false;
    std::vector<uint8_t> bytes(size_t(count) * 4);
    if (!read_exactly(layer, bytes))
        return false;
    ByteReader in{bytes};
    std::vector<HuffmanNode> nodes(count);
    for (HuffmanNode& node : nodes) {
        node.left = read_i16(in);
        node.right = read_i16(in);
    }
    return set_huffman_tree(layer.decoder, nodes);
}

bool open_layer_header(LayerReader& layer, BufferedReader& file, int64_t base)
{
    layer.file = &file;
    layer.base = base;
    std::array<uint8_t, layer_header_size> bytes;
    seek_buffered(file, base);
    if (!read_exactly(layer, bytes))
        return false;
    ByteReader in{bytes};
    const LayerHeader& header = layer.header = read_layer_header(in);
    if (!has_pixels(header))
        return true;
    if (header.height < 1 || header.width < 1 || header.levels < 2 || header.levels > 256)
        return false;
    layer.resolution = stored_resolution(header);
    if (is_raw(layer))
        return true;
    // The level table lies between the header and the tree, so it must be passed over before the
    // tree is read.
    if (!(header.flags & layer_no_level_table))
        skip_buffered(file, header.levels * (header.pixel_format == 1 ? 4 : 1));
    return load_huffman_tree(layer);
}

// Of a section from the directory; 0 when there is none.
static uint32_t find_mask_section(LayerReader& layer, int section, int16_t& pixel_format)
{
    if (layer.header.directory == 0 || layer.header.version < version_with_masks)
        return 0;
    std::array<uint8_t, section_entry_size> bytes;
    // Entries are indexed by section, so section 3 begins 24 bytes into the directory. The seek
    // moves the file away from rows being read.
    seek_buffered(*layer.file, layer.base + layer.header.directory + int64_t(section) * int64_t(section_entry_size));
    if (!read_exactly(layer, bytes))
        return 0;
    ByteReader in{bytes};
    pixel_format = read_i16(in);
    skip_bytes(in, 2);
    return read_u32(in);
}

// Of a layer without pixels nothing is opened that could read them, whatever its offsets say.
static uint32_t find_section(LayerReader& layer, int section, int16_t& pixel_format)
{
    pixel_format = layer.header.pixel_format;
    if (!has_pixels(layer.header))
        return 0;
    return section < section_first_mask ? layer.header.sections[section] : find_mask_section(layer, section, pixel_format);
}

bool has_section(LayerReader& layer, int section)
{
    // Tells only that an offset is stored; seek_layer_section may still refuse the section.
    int16_t pixel_format;
    return find_section(layer, section, pixel_format) != 0;
}

static bool wet_paint_lies_inside(const LayerHeader& header)
{
    const Rect& wet = header.wet;
    return wet.top >= 0 && wet.left >= 0 && !mtb_empty_rect(wet) && wet.bottom <= header.height && wet.right <= header.width;
}

bool seek_layer_section(LayerReader& layer, int section)
{
    const LayerHeader& header = layer.header;
    const uint32_t offset = find_section(layer, section, layer.pixel_format);
    const bool is_mask = section >= section_first_mask;
    // Masks must be planes and other sections must not be, so that the row functions get the kind
    // of pixel they expect.
    if (offset == 0 || (section == section_wet && !wet_paint_lies_inside(header)) ||
        is_mask != (layer.pixel_format == pixels_plane))
        return false;
    layer.rows = section == section_wet ? rect_height(header.wet) : header.height;
    layer.width = section == section_wet ? rect_width(header.wet) : header.width;
    layer.rows_read = 0;
    layer.levels = make_level_map(header, layer.pixel_format);      // masks of a gray canvas are no opposites

    // A few bytes must not ask for gigabytes.
    const int row_bytes = layer.width * bytes_per_pixel(layer.pixel_format);
    // The least room a row can take in the file: its full length if raw, else a block header and 2
    // bytes. Sections that can't fit before the end of the file are refused before the buffers are
    // sized.
    const int shortest = is_raw(layer) ? row_bytes : int(block_header_size) + 2;
    const int64_t position = layer.base + offset;
    if (position + int64_t(layer.rows) * shortest > layer.file->length || (!is_raw(layer) && row_bytes > max_coded_row))
        return false;
    layer.row.assign(row_bytes, 0);
    // The first row has none above it, so its differences are undone against zeros.
    layer.former.assign(row_bytes, 0);
    // Rows of masks and wet paint may take as much as those of the image: others code them with its tree.
    layer.longest_block = max_block_length(std::max(row_bytes, header.width * bytes_per_pixel(header.pixel_format)));
    layer.block.resize(layer.longest_block + readable_behind);
    seek_buffered(*layer.file, position);
    return true;
}

static bool read_block(LayerReader& layer)
{
    std::array<uint8_t, block_header_size> header;
    if (!read_exactly(layer, header))
        return false;
    // Stored high byte first and with the block header included: 0x01 and 0x2C make 300. The upper
    // limit keeps the data within layer.block and leaves the spare bytes behind it.
    const int length = header[2] << 8 | header[3];
    if (length < 6 || length > layer.longest_block)
        return false;
    const auto data = std::span(layer.block).first(length - block_header_size);
    if (!read_exactly(layer, data) || !decode_block(header[0], header[1], data, layer.decoder, layer.row))
        return false;
    // This needs the row before, so coded rows can only be read in order, with none left out.
    undo_differences(layer.row, layer.former);
    return true;
}

static bool read_bytes_of_row(LayerReader& layer)
{
    if (layer.rows_read == layer.rows)
        return false;
    ++layer.rows_read;
    if (!(is_raw(layer) ? read_exactly(layer, layer.row) : read_block(layer)))
        return false;
    // Mapped only now, since the differences apply to the bytes as stored.
    if (!layer.levels.empty()) {
        for (uint8_t& byte : layer.row)
            byte = layer.levels[byte];
    }
    return true;
}

// The span must be exactly one row wide: raw rows are read by its size, gray ones are written by
// the layer's.
bool read_layer_row(LayerReader& layer, std::span<uint32_t> pixels)
{
    if (!read_bytes_of_row(layer))
        return false;
    if (layer.pixel_format == pixels_gray) {
        std::ranges::transform(layer.row, pixels.begin(), [](uint8_t gray) { return 0xFF000000 | gray * 0x010101u; });
        return true;
    }
    if (bytes_per_pixel(layer.pixel_format) != 4)
        return false;
    if (is_raw(layer)) {
        const uint8_t* bytes = layer.row.data();
        for (size_t x = 0; x < pixels.size(); ++x, bytes += 4)
            pixels[x] = uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
    } else {
        planes_to_pixels(layer.row, pixels);
    }
    return true;
}

bool read_mask_row(LayerReader& layer, std::span<uint8_t> bytes)
{
    // The format is tested first, so a refused call uses up no row.
    if (layer.pixel_format != pixels_plane || !read_bytes_of_row(layer))
        return false;
    std::ranges::copy(layer.row, bytes.begin());
    return true;
}

// Reads the remaining rows and keeps none, so the section must be sought again before its pixels
// can be used.
bool check_rows(LayerReader& layer)
{
    while (layer.rows_read < layer.rows) {
        if (!read_bytes_of_row(layer))
            return false;
    }
    return true;
}

Owned<Cruiser> read_shape_layer(LayerReader& layer)
{
    const int64_t start = layer.base + layer_header_size, next = layer.header.next_layer;
    // The record runs to the next layer or to the end of the file, whichever comes first. A base
    // of 1000 and a next_layer of 500 give 1064 to 1500.
    const int64_t end = next != 0 ? std::min(layer.base + next, layer.file->length) : layer.file->length;
    if (end <= start)
        return nullptr;
    seek_buffered(*layer.file, start);
    ByteReader in{take_buffered(*layer.file, size_t(end - start))};
    return read_shape_record(in);
}

bool read_chunks(LayerReader& layer, std::vector<StoredChunk>& out)
{
    if (layer.header.chunks == 0)
        return true;
    int64_t position = layer.base + layer.header.chunks;
    for (;;) {
        // Zeros to begin with, so that with nothing left to read the total length is 0 and the
        // list ends.
        std::array<uint8_t, chunk_header_size> bytes = {};
        seek_buffered(*layer.file, position);
        if (position > layer.file->length || (!read_exactly(layer, bytes) && layer.file->error != file_good))
            return false;                       // a list may also end with the file
        ByteReader in{bytes};
        const ChunkHeader header = read_chunk_header(in);
        if (header.total_length == 0)
            return true;
        // Summed in 64 bits, where the lengths can't wrap. The limits below keep name and data
        // within the file before room is made for them.
        const int64_t needed = int64_t(chunk_header_size) + header.name_length + header.data_length;
        if (header.name_length < 0 || needed > header.total_length || position + header.total_length > layer.file->length)
            return false;
        StoredChunk& chunk = out.emplace_back();
        chunk.type = header.type;
        chunk.id = header.id;
        chunk.name.resize(header.name_length);
        chunk.data.resize(header.data_length);
        if (!read_exactly(layer, chunk.name) || !read_exactly(layer, chunk.data))
            return false;
        // Steps by the stored total, not by what was read: with 40 stored and 32 needed, 8 bytes
        // are passed over. The total is at least 18 here, so the loop moves on.
        position += header.total_length;
    }
}

}  // namespace canvora
