/*
 * Reads planar Photoshop image data, raw or run-length coded. find_channels checks the sizes and
 * notes where each channel starts; then one ChannelReader for each channel reads at its own place,
 * so that read_color_row can take the same row from all of them.
 */
#include "fileio/photoshop/channels.h"

#include "fileio/formats/pixel_rows.h"
#include "platform/base/bytes.h"

namespace canvora {

Outcome find_channels(BufferedReader& file, int64_t end, int count, int64_t height, int64_t width, std::vector<Channel>& out)
{
    enum Compression { raw = 0, run_length = 1 };
    constexpr int64_t best_ratio = 64;
    ByteReader word{take_buffered(file, 2)};
    const int compression = read_u16(word);
    if (compression > run_length)
        return unknown_photoshop_compression;
    const int64_t room = end - buffered_position(file);
    // Checked before anything is allocated: each row needs its raw bytes, or 2 bytes in the size
    // table. `width` must not be 0.
    if (word.failed || height * count > room / (compression == raw ? width : 2))
        return damaged_photoshop;
    ByteReader sizes{take_buffered(file, compression == raw ? 0 : size_t(2 * height * count))};
    int64_t position = buffered_position(file);
    out.resize(size_t(count));
    for (Channel& channel : out) {
        channel.position = position;
        channel.width = size_t(width);
        channel.coded_sizes.resize(compression == raw ? 0 : size_t(height));
        for (uint16_t& size : channel.coded_sizes) {
            size = read_u16(sizes);
            // Two coded bytes yield at most 128, hence the ratio of 64. A row 1000 wide needs 16
            // bytes or more, and over 4064 is refused.
            if (size * best_ratio < width || size > 4 * (width + 16))
                return damaged_photoshop;
            position += size;
        }
        if (compression == raw)
            position += height * width;
    }
    return position <= end ? read_well : damaged_photoshop;
}

// Keeps the pointer, so the channel must outlive the reader.
ChannelReader begin_channel(FileRef file, const Channel* channel_or_null)
{
    ChannelReader reader;
    reader.channel = channel_or_null;
    if (channel_or_null) {
        reader.file = reader_at(file, channel_or_null->position);
        reader.row.resize(channel_or_null->width);
    }
    return reader;
}

// Gives the rows in order, at most as many as the channel has. The result is valid only until the
// next call with this reader.
const uint8_t* read_channel_row(ChannelReader& reader)
{
    const Channel& channel = *reader.channel;
    if (channel.coded_sizes.empty())
        return take_buffered(reader.file, channel.width).data();
    std::span<const uint8_t> coded = take_buffered(reader.file, channel.coded_sizes[reader.next_row++]);
    std::span<uint8_t> missing = reader.row;
    mtb_unpack_runs(coded, missing);
    // Unpacking shortens `missing`; a rest means that the row was incomplete.
    return missing.empty() ? reader.row.data() : nullptr;
}

// Takes one reader for gray or three for colors. An absent channel reads as zeros, from its own
// untouched row.
bool read_color_row(std::span<ChannelReader> colors, std::span<uint32_t> row)
{
    const uint8_t* planes[3] = {};
    for (size_t i = 0; i < colors.size(); ++i) {
        colors[i].row.resize(row.size());
        planes[i] = colors[i].channel ? read_channel_row(colors[i]) : colors[i].row.data();
        if (!planes[i])
            return false;
    }
    const bool gray = colors.size() == 1;
    convert_planar_row(planes[0], planes[gray ? 0 : 1], planes[gray ? 0 : 2], row);
    return true;
}

}  // namespace canvora
