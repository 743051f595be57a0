/*
 * Tells the size of a native document and makes a small picture of it. A document with one layer
 * and no wet paint is reduced straight from its stored rows. With more layers or wet paint the
 * whole document is read and composited, provided the file is small enough; if that doesn't work
 * out, the image of the first layer has to do. Both ways feed reduce_rows, which asks for the rows
 * from top to bottom.
 */
#include "fileio/native/native_reader.h"

#include "fileio/formats/file_contents.h"
#include "fileio/native/layer_reader.h"
#include "picture/compositing/compositing.h"
#include "picture/compositing/wet_rows.h"
#include "picture/document/picture.h"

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

// Each pixel is the mean of a square. Null when read_row returns false: it fills a row.
template <typename ReadRow>
static std::unique_ptr<Pic> reduce_rows(int height, int full_width, int longest_side, ReadRow&& read_row)
{
    // Rounded up, so that no side exceeds longest_side. 2000 rows of 3000 pixels and a longest
    // side of 256 give a step of 12 and a picture of 167 rows of 250. Image and longest_side must
    // not be empty or 0, since both are divided by.
    const int step = (std::max(height, full_width) + longest_side - 1) / longest_side;
    const int width = (full_width + step - 1) / step;
    std::unique_ptr<Pic> pic = new_pic((height + step - 1) / step, width);
    std::vector<uint32_t> row(full_width);
    std::vector<std::array<uint64_t, 4>> sums(width);   // red, green, blue and how many
    for (int y = 0; pic && y < height; ++y) {
        if (!read_row(y, row))
            return nullptr;
        for (int x = 0; x < full_width; ++x) {
            std::array<uint64_t, 4>& sum = sums[x / step];
            for (int channel = 0; channel < 3; ++channel)
                sum[channel] += row[x] >> (16 - 8 * channel) & 0xFF;
            ++sum[3];
        }
        // The last row closes its squares even if they are cut off. With 2000 rows and a step of
        // 12 the last ones have 8 rows, and their count of 96 pixels instead of 144 keeps the mean
        // right.
        if (y % step != step - 1 && y != height - 1)
            continue;
        for (int x = 0; x < width; ++x) {
            const auto& [red, green, blue, count] = sums[x];
            pic->pixels[size_t(y / step) * width + x] = uint32_t(red / count << 16 | green / count << 8 | blue / count);
        }
        std::ranges::fill(sums, std::array<uint64_t, 4>{});
    }
    return pic;
}

static std::unique_ptr<Pic> preview_of_document(const Picture& document, int longest_side)
{
    const int width = document.width;
    std::vector<uint32_t> band(size_t(tile_side) * width);
    return reduce_rows(document.height, width, longest_side, [&](int y, std::vector<uint32_t>& row) {
        const int top = y - y % tile_side;
        // A band as high as a tile is composited when its first row is asked for, and serves the
        // rows after it. This relies on rows being asked for in order.
        if (y == top)
            composite_picture_rect(document, {int16_t(top), 0, int16_t(std::min(top + tile_side, document.height)), int16_t(width)},
                                   band.data(), width);
        std::copy_n(&band[size_t(y - top) * width], width, row.begin());
        return true;
    });
}

static constexpr int64_t most_pixels = 50'000'000, most_bytes = 50'000'000;     // each a quarter of a second

// All layers count: plain ones take much memory, and time, but little of the file.
static bool can_be_read_at_once(BufferedReader& file)
{
    LayerReader layer;
    int64_t base = 0, pixels = 0;
    do {
        if (file.length > most_bytes || !open_layer_header(layer, file, base))
            return false;
        pixels += has_pixels(layer.header) ? int64_t(layer.header.height) * layer.header.width : 0;
        // The distance counts from this layer's header. 0 ends the chain; other values too small
        // for a header also end the loop here and are left to the real reading.
        base += layer.header.next_layer;
    } while (layer.header.next_layer >= layer_header_size && pixels <= most_pixels);
    return pixels <= most_pixels;
}

std::unique_ptr<Pic> read_native_preview(FileRef file, int longest_side)
{
    BufferedReader reader;
    begin_buffered_read(reader, file);
    LayerReader layer;
    if (!open_layer_header(layer, reader, 0) || !has_pixels(layer.header))
        return nullptr;
    const bool has_wet_paint = layer.header.flags & layer_has_wet_paint && layer.header.wet != Rect{0, 0, 1, 1};
    if ((layer.header.next_layer != 0 || has_wet_paint) && can_be_read_at_once(reader)) {
        const FileContents contents = read_native_document_quietly(file);
        // Has to live until the document is composited, as the fringe comes beside the document
        // and not in it.
        const WetFringeOfFile fringe(contents.wet_fringe);
        if (contents.document)
            return preview_of_document(*contents.document, longest_side);
    }
    // `layer` still describes the first layer, since can_be_read_at_once has a LayerReader of its
    // own. But it moved the shared file, so the section is sought anew.
    if (!seek_layer_section(layer, section_image) || int64_t(layer.rows) * layer.width > most_pixels)
        return nullptr;
    return reduce_rows(layer.rows, layer.width, longest_side,
                       [&](int, std::vector<uint32_t>& row) { return read_layer_row(layer, row); });
}

}  // namespace canvora
