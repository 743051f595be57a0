/*
 * Moves the fixed-size records of layers and chunks between bytes and structs, one field at a
 * time. The order and width of the calls are the file layout, so a reader and its writer must
 * change together, along with the size constants. The readers take values as they come and leave
 * checking them to the caller.
 */
#include "fileio/native/layer_format.h"

namespace canvora {

LayerHeader read_layer_header(ByteReader& in)
{
    LayerHeader header;
    header.version = read_i32(in);
    header.height = read_i16(in);
    header.width = read_i16(in);
    header.flags = read_u16(in);
    header.pixel_format = read_i16(in);
    header.levels = read_i16(in);
    for (uint32_t& offset : header.sections)
        offset = read_u32(in);
    header.directory = read_u32(in);
    header.resolution = read_i16(in);
    header.resolution_fraction = read_u16(in);
    header.tree_nodes = read_i16(in);
    header.top = read_i16(in);
    header.left = read_i16(in);
    // These 4 bytes count towards the 64 of the header but aren't kept; the writer puts zeros
    // there.
    skip_bytes(in, 4);
    header.wet.top = read_i16(in);
    header.wet.left = read_i16(in);
    header.wet.bottom = read_i16(in);
    header.wet.right = read_i16(in);
    header.chunks = read_u32(in);
    header.next_layer = read_u32(in);
    header.feather = read_u32(in);
    return header;
}

void write_layer_header(ByteWriter& out, const LayerHeader& header)
{
    write_i32(out, header.version);
    write_i16(out, header.height);
    write_i16(out, header.width);
    write_u16(out, header.flags);
    write_i16(out, header.pixel_format);
    write_i16(out, header.levels);
    for (uint32_t offset : header.sections)
        write_u32(out, offset);
    write_u32(out, header.directory);
    write_i16(out, header.resolution);
    write_u16(out, header.resolution_fraction);
    write_i16(out, header.tree_nodes);
    write_i16(out, header.top);
    write_i16(out, header.left);
    write_zeros(out, 4);
    write_i16(out, header.wet.top);
    write_i16(out, header.wet.left);
    write_i16(out, header.wet.bottom);
    write_i16(out, header.wet.right);
    write_u32(out, header.chunks);
    write_u32(out, header.next_layer);
    write_u32(out, header.feather);
}

ChunkHeader read_chunk_header(ByteReader& in)
{
    ChunkHeader header;
    header.total_length = read_u32(in);
    header.type = read_u32(in);
    header.id = read_i16(in);
    skip_bytes(in, 2);
    header.data_length = read_u32(in);
    header.name_length = read_i16(in);
    return header;
}

void write_chunk(ByteWriter& out, uint32_t type, int16_t id, std::span<const uint8_t> data,
                 std::span<const uint8_t> name)
{
    // The total covers header, name and data: 18 + 4 + 10 = 32. It is at least 18, so a chunk
    // can't be mistaken for the 0 that ends a list. The name goes before the data, and its length
    // has to fit into 16 signed bits.
    write_u32(out, uint32_t(chunk_header_size + name.size() + data.size()));
    write_u32(out, type);
    write_i16(out, id);
    write_i16(out, 0);
    write_u32(out, uint32_t(data.size()));
    write_i16(out, int16_t(name.size()));
    write_bytes(out, name);
    write_bytes(out, data);
}

}  // namespace canvora
