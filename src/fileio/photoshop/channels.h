#pragma once
#include "fileio/formats/import.h"

// The channels of a Photoshop file: planes of bytes, raw or run-length coded row by row.

namespace canvora {

constexpr Outcome damaged_photoshop = 31, unknown_photoshop_compression = 209;

// Where a channel lies. Its rows are known to be inside the file, and not too short for their width.
struct Channel {
    int64_t position = 0;
    size_t width = 0;
    std::vector<uint16_t> coded_sizes;      // of each row; none when they are raw
};

// Reads the compression and the row sizes of `count` channels that follow each other, from the
// reader's position up to `end` at most.
Outcome find_channels(BufferedReader& file, int64_t end, int count, int64_t height, int64_t width, std::vector<Channel>& out);

struct ChannelReader {
    const Channel* channel = nullptr;       // null: one that the file doesn't have
    BufferedReader file;
    size_t next_row = 0;
    std::vector<uint8_t> row;
};
ChannelReader begin_channel(FileRef file, const Channel* channel_or_null);
const uint8_t* read_channel_row(ChannelReader& reader);     // null when it is damaged; valid until the next row

// Reads a row of red, green and blue, or of one gray. Missing channels are 0; top bytes become 255.
bool read_color_row(std::span<ChannelReader> colors, std::span<uint32_t> row);

}  // namespace canvora
