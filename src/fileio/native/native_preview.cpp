#include "fileio/native/native_reader.h"

#include "fileio/formats/file_contents.h"
#include "fileio/native/layer_reader.h"

#include <algorithm>
#include <array>

namespace canvora {

PictureInfo read_native_file_info(FileRef file)
{
    std::array<uint8_t, layer_header_size> bytes;
    int64_t count;
    if (mtb_pb_read(file, 0, bytes, count) != file_good)
        return {};
    ByteReader in{bytes};
    const LayerHeader header = read_layer_header(in);
    return {header.height, header.width};
}

// Each pixel is the mean of a square of the canvas.
std::unique_ptr<Pic> read_native_preview(FileRef file, int longest_side)
{
    constexpr int64_t most_pixels = 50'000'000;         // a quarter of a second
    BufferedReader reader;
    begin_buffered_read(reader, file);
    LayerReader layer;
    if (!open_layer_header(layer, reader, 0) || !has_pixels(layer.header) || !seek_layer_section(layer, section_image) ||
        int64_t(layer.rows) * layer.width > most_pixels)
        return nullptr;
    const int step = (std::max(layer.rows, layer.width) + longest_side - 1) / longest_side;
    const int width = (layer.width + step - 1) / step;
    std::unique_ptr<Pic> pic = new_pic((layer.rows + step - 1) / step, width);
    std::vector<uint32_t> row(layer.width);
    std::vector<std::array<uint64_t, 4>> sums(width);   // red, green, blue and how many
    for (int y = 0; pic && y < layer.rows; ++y) {
        if (!read_layer_row(layer, row))
            return nullptr;
        for (int x = 0; x < layer.width; ++x) {
            std::array<uint64_t, 4>& sum = sums[x / step];
            for (int channel = 0; channel < 3; ++channel)
                sum[channel] += row[x] >> (16 - 8 * channel) & 0xFF;
            ++sum[3];
        }
        if (y % step != step - 1 && y != layer.rows - 1)
            continue;
        for (int x = 0; x < width; ++x) {
            const auto& [red, green, blue, count] = sums[x];
            pic->pixels[size_t(y / step) * width + x] = uint32_t(red / count << 16 | green / count << 8 | blue / count);
        }
        std::ranges::fill(sums, std::array<uint64_t, 4>{});
    }
    return pic;
}

}  // namespace canvora
