/*
 * Puts the layers of a native document behind one another: header, record, tree, rows of the
 * sections, directory of the masks, chunks. Bytes gather in out.buffer, and append hands them to
 * the file once 64 KB are there, while out.position counts both parts. write_layer leaves zeros
 * where the header belongs and fills it in at the end, because offsets and tree size come out on
 * the way. For the same reason a header learns the distance to the next layer only when that one
 * begins. After a failure nothing is undone, so the caller has to give the file up.
 */
#include "fileio/native/layer_writer.h"

#include "fileio/native/row_coding.h"
#include "picture/tiles/tiled_buffer.h"

#include <algorithm>

namespace canvora {

namespace {

constexpr size_t buffer_size = 1 << 16;             // a click that waits for the write hardly notices it
constexpr int64_t longest_layer = INT32_MAX;        // its offsets have 31 bits for other readers. The file has no limit
constexpr int64_t next_layer_field = 56;            // in the header

SaveFailure failure_of(FileResult result)
{
    return result == file_good ? SaveFailure::none
         : result == file_disk_full ? SaveFailure::disk_full : SaveFailure::disk_error;
}

SaveFailure append(LayerWriter& out, std::span<const uint8_t> bytes)
{
    out.buffer.insert(out.buffer.end(), bytes.begin(), bytes.end());
    out.position += int64_t(bytes.size());
    return out.buffer.size() < buffer_size ? SaveFailure::none : flush_layers(out);
}

// Changes bytes that were already passed. The buffer has to go out first: it belongs at the file's
// present position, and the bytes to change may still be in it. Afterwards the file stands at
// out.position again, where the next flush expects it.
SaveFailure write_at(LayerWriter& out, int64_t position, std::span<const uint8_t> bytes)
{
    const SaveFailure failure = flush_layers(out);
    if (failure != SaveFailure::none)
        return failure;
    seek_file_pb(*out.file, position);
    const FileResult result = write_file_pb(*out.file, bytes);
    seek_file_pb(*out.file, out.position);
    return failure_of(result);
}

// Rows of a section as the bytes that are coded or stored.
struct RowSource {
    // Only a reference, so the section has to outlive the source.
    const LayerSection& section;
    bool raw = false;
    std::vector<uint32_t> pixels;
    std::vector<uint8_t> bytes;

    RowSource(const LayerSection& s, bool raw_rows) : section(s), raw(raw_rows)
    {
        const size_t width = size_t(rect_width(s.area));
        if (is_mask())
            bytes.resize(width);
        else
            pixels.resize(width), bytes.resize(width * 4);
    }
    bool is_mask() const { return section.number >= section_first_mask; }
};

// Unlike read_tiled_row it doesn't take zeros for pixels that can't be had.
template <typename Pixel>
bool read_run(const TiledBuffer& plane, int row, int column, std::span<Pixel> out)
{
    // Goes from tile to tile, as a run may begin and end inside one. Were tiles 128 pixels wide,
    // 100 pixels from column 100 would come as 28 and then 72. Row and column must not be
    // negative, or the remainders would point before the tile.
    for (size_t done = 0; done < out.size();) {
        const int x = column + int(done), left = x % tile_width_of<Pixel>;
        const size_t piece = std::min(size_t(tile_width_of<Pixel> - left), out.size() - done);
        const Tile* tile = load_tile(plane, x / tile_width_of<Pixel>, row / tile_side);
        if (!tile)
            return false;
        const auto* pixels = reinterpret_cast<const Pixel*>(tile->pixels) + row % tile_side * tile_width_of<Pixel> + left;
        std::copy_n(pixels, piece, out.data() + done);
        done += piece;
    }
    return true;
}

// `row` counts from the top of the section's area, not of the plane. Masks are done after the
// copy: they have one byte per pixel, so kept_bits and the order of channels don't concern them.
bool load_row(RowSource& source, int row)
{
    const LayerSection& section = source.section;
    const int y = section.area.top + row, x = section.area.left;
    if (source.is_mask())
        return read_run<uint8_t>(*section.plane, y, x, source.bytes);
    if (!read_run<uint32_t>(*section.plane, y, x, source.pixels))
        return false;
    for (uint32_t& pixel : source.pixels)
        pixel &= section.kept_bits;
    if (!source.raw) {
        pixels_to_planes(source.pixels, source.bytes);
        return true;
    }
    // Highest byte first, whatever the machine's own order: 0x11223344 becomes 11 22 33 44.
    uint8_t* to = source.bytes.data();
    for (uint32_t pixel : source.pixels) {
        for (int shift = 24; shift >= 0; shift -= 8)
            *to++ = uint8_t(pixel >> shift);
    }
    return true;
}

// 50 rows of 200 give 50 * 65535 / 200 = 16383. The smaller of the two counts keeps the progress
// from passing 0xFFFF, and rows_in_all must not be 0.
bool is_stopped(const LayerWriter& out)
{
    return out.stop(int(std::min(out.rows_written, out.rows_in_all) * 0xFFFF / out.rows_in_all));
}

// Some rows tell enough about all.
SaveFailure count_differences(const LayerWriter& out, std::span<const LayerSection> sections, std::array<uint32_t, 256>& counts)
{
    for (const LayerSection& section : sections) {
        RowSource source(section, false);
        std::vector<uint8_t> former(source.bytes.size()), differences(source.bytes.size());
        // Below 256 rows all count, otherwise every sixteenth: of 300 rows these are 0, 16 and so
        // on to 288, 19 in all. A value that occurs only in a skipped row keeps the count 0,
        // though write_section may meet it.
        const int rows = rect_height(section.area), step = rows < 256 ? 1 : 16;
        for (int row = 0; row < rows; row += step) {
            // The row above goes through take_differences first, so that the sampled row is
            // compared with its true neighbour. Only the second result is counted. Row 0 has no
            // neighbour and is compared with zeros, as in write_section.
            for (int y = std::max(row - 1, 0); y <= row; ++y) {
                if (!load_row(source, y))
                    return SaveFailure::unreadable_pixels;
                take_differences(source.bytes, former, differences);
            }
            for (uint8_t difference : differences)
                ++counts[difference];
            if (is_stopped(out))
                return SaveFailure::cancelled;
        }
    }
    return SaveFailure::none;
}

SaveFailure write_section(LayerWriter& out, const LayerSection& section, bool raw, const HuffmanEncoder& encoder)
{
    // `former` starts as zeros for each section, so the first row of a section doesn't depend on
    // the section before it.
    RowSource source(section, raw);
    std::vector<uint8_t> former(source.bytes.size()), differences(source.bytes.size()), block;
    for (int row = 0; row < rect_height(section.area); ++row) {
        if (!load_row(source, row))
            return SaveFailure::unreadable_pixels;
        if (!raw) {
            take_differences(source.bytes, former, differences);
            // append_block adds to what is there; without this the earlier rows would be written
            // again.
            block.clear();
            append_block(block, differences, encoder);
        }
        const SaveFailure failure = append(out, raw ? source.bytes : block);
        if (failure != SaveFailure::none)
            return failure;
        ++out.rows_written;
        if (is_stopped(out))
            return SaveFailure::cancelled;
    }
    return SaveFailure::none;
}

// A length has 15 bits, and a block at least 2 bytes of data.
bool needs_raw_rows(std::span<const LayerSection> sections)
{
    // One section decides for the whole layer, because the flag for raw rows is in the header. A
    // mask one pixel wide has just 1 byte per row, too little for a block.
    return std::ranges::any_of(sections, [](const LayerSection& section) {
        const int width = rect_width(section.area);
        return section.number >= section_first_mask ? width == 1 : width * 4 > max_coded_row;
    });
}

int64_t count_raw_bytes(std::span<const LayerSection> sections)
{
    int64_t bytes = 0;
    for (const LayerSection& section : sections) {
        // Widened before multiplying: 30000 by 30000 pixels of 4 bytes are 3.6 billion, more than
        // an int holds.
        const int64_t pixels = int64_t(rect_height(section.area)) * rect_width(section.area);
        bytes += section.number >= section_first_mask ? pixels : 4 * pixels;
    }
    return bytes;
}

// Also for raw rows: others don't open a layer without a tree.
void write_tree(ByteWriter& out, std::span<const HuffmanNode> tree)
{
    for (const HuffmanNode& node : tree) {
        write_i16(out, node.left);
        write_i16(out, node.right);
    }
}

// Entries of the first three sections are never read; the list ends with an empty one.
void write_directory(ByteWriter& out, std::span<const uint32_t> masks)
{
    // These zeros move the masks to the entries from section_first_mask on. Masks are numbered by
    // their place in the list, not by the number in their LayerSection.
    write_zeros(out, section_first_mask * section_entry_size);
    for (uint32_t offset : masks) {
        write_i16(out, pixels_plane);
        write_i16(out, 0);
        write_u32(out, offset);
    }
    write_zeros(out, section_entry_size);
}

}  // namespace

SaveFailure flush_layers(LayerWriter& out)
{
    // The position includes what is still in the buffer, so a layer that grows too long is noticed
    // before the excess reaches the file. The buffer is emptied even when writing fails.
    if (out.position - out.last_layer > longest_layer)
        return SaveFailure::too_large;
    if (out.buffer.empty())
        return SaveFailure::none;
    const FileResult result = write_file_pb(*out.file, out.buffer);
    out.buffer.clear();
    return failure_of(result);
}

SaveFailure write_layer(LayerWriter& out, LayerHeader header, std::span<const LayerSection> sections,
                        std::span<const uint8_t> chunks, std::span<const uint8_t> record)
{
    const int64_t base = out.position;
    const auto offset = [&] { return uint32_t(out.position - base); };
    ByteWriter start;
    if (out.last_layer >= 0) {
        write_u32(start, uint32_t(base - out.last_layer));
        const SaveFailure failure = write_at(out, out.last_layer + next_layer_field, start.bytes);
        if (failure != SaveFailure::none)
            return failure;
    }
    // Set only after the header before it was changed: until then flush_layers measures the former
    // layer, and the distance is taken from it.
    out.last_layer = base;

    HuffmanEncoder encoder;
    // For layers that count no differences. A node takes 4 bytes in write_tree, so 4 and 8 are
    // where the two leaves begin. Without sections no tree is written at all.
    encoder.tree = {{4, 8}, {-1, 0}, {-1, 1}};
    if (needs_raw_rows(sections))
        header.flags |= layer_raw_rows;
    const bool raw = header.flags & layer_raw_rows;
    // Only the length of raw rows is known beforehand; for coded ones flush_layers finds out.
    if (raw && count_raw_bytes(sections) > longest_layer)
        return SaveFailure::too_large;          // before 2 GB of it are written
    if (!raw && !sections.empty()) {
        std::array<uint32_t, 256> counts = {};
        const SaveFailure failure = count_differences(out, sections, counts);
        if (failure != SaveFailure::none)
            return failure;
        // All sections share this one tree, which is why their differences were counted together.
        encoder = make_huffman_encoder(counts);
    }

    start.bytes.clear();
    write_zeros(start, layer_header_size);
    write_bytes(start, record);
    if (!sections.empty()) {
        header.tree_nodes = int16_t(encoder.tree.size());
        write_tree(start, encoder.tree);
    }
    SaveFailure failure = append(out, start.bytes);
    std::vector<uint32_t> masks;
    for (const LayerSection& section : sections) {
        if (failure != SaveFailure::none)
            return failure;
        // The first sections have fields in the header, masks go to the directory. Offsets count
        // from the layer's beginning, not the file's.
        if (section.number < section_first_mask)
            header.sections[section.number] = offset();
        else
            masks.push_back(offset());
        failure = write_section(out, section, raw, encoder);
    }
    if (failure != SaveFailure::none)
        return failure;

    ByteWriter end;
    if (!masks.empty()) {
        header.directory = offset();
        write_directory(end, masks);
    }
    // The directory is still in `end` and not in the position yet, so its size is added: one of 48
    // bytes at offset 1000 puts the chunks at 1048.
    header.chunks = offset() + uint32_t(end.bytes.size());
    write_bytes(end, chunks);
    write_zeros(end, chunk_header_size);
    failure = append(out, end.bytes);
    if (failure != SaveFailure::none)
        return failure;
    ByteWriter header_bytes;
    write_layer_header(header_bytes, header);
    return write_at(out, base, header_bytes.bytes);
}

}  // namespace canvora
